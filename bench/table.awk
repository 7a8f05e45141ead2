# Reads bench/goals, then the benchmarks' own output with "program:" before each line. Times are kept in milliseconds.

BEGIN { split("ns 1e-6 us 1e-3 ms 1 s 1e3", list); for (i = 1; i < 8; i += 2) milliseconds[list[i]] = list[i + 1] }

function shown(time) {
    if (time >= 1e3) return sprintf("%.2f s", time / 1e3)
    if (time >= 1) return sprintf("%.3g ms", time)
    return time >= 1e-3 ? sprintf("%.3g us", time * 1e3) : sprintf("%.3g ns", time * 1e6)
}

# "12.5k" is 12500.
function counter(name, wanted,    rest) {
    rest = substr(counters[name], index(counters[name], " " wanted "=") + length(wanted) + 2)
    return rest * (rest ~ /^[-0-9.]+k/ ? 1e3 : rest ~ /^[-0-9.]+M/ ? 1e6 : rest ~ /^[-0-9.]+m/ ? 1e-3 : rest ~ /^[-0-9.]+u/ ? 1e-6 : 1)
}

function verdict(name, goal,    word, limit, note) {
    note = index(goal, "#") ? " (" substr(goal, index(goal, "#") + 2) ")" : ""
    split(goal, word)
    if (word[3] == "<=") return word[2] " <= " word[4] note judged(counter(name, word[2]), word[4])
    if (word[3] in milliseconds) return "<= " word[2] " " word[3] note judged(time[name], word[2] * milliseconds[word[3]])
    if (!(word[4] in time)) return word[2] " " word[3] " " word[4] ", which was not run"
    limit = word[3] == "x" ? word[2] * time[word[4]] : word[2] + time[word[4]]
    return "<= " shown(limit) " (" word[2] " " word[3] " " word[4] ")" judged(time[name], limit)
}

function judged(value, limit) { return value + 0 <= limit + 0 ? "" : "  MISSED" }

NR == FNR { if (NF && $1 !~ /^#/) goals[$1, ++goalCount[$1]] = $0; next }

/ERROR OCCURRED/ { print }

$3 in milliseconds && $1 !~ /_(mean|median|stddev|cv)$/ {
    name = $1
    gsub(/\/(iterations:[0-9]+|repeats:[0-9]+|min_time:[0-9.]+|real_time|process_time|manual_time)/, "", name)
    if (!(name in time)) order[++count] = name
    time[name] = $2 * milliseconds[$3]
    counters[name] = ""
    for (i = 7; i <= NF; ++i) counters[name] = counters[name] " " $i
}

END {
    for (row = 1; row <= count; ++row) {
        name = order[row]
        printf "%-52s %9s %s\n", name, shown(time[name]), counters[name]
        for (i = 1; i <= goalCount[name]; ++i) printf "%-52s %s\n", "", "goal " verdict(name, goals[name, i])
    }
}
