// The fields that the form and its dialog share. Each writes into its constant at every key, so that saving needs no
// last look at the page.

function element(tag, properties, ...children) {
    const made = Object.assign(document.createElement(tag), properties);
    made.append(...children);
    return made;
}

function textField(label, value, store) {
    const field = element("input", { type: "text", value, spellcheck: false, ariaLabel: label });
    field.oninput = () => store(field.value);
    return field;
}

function truthField(label, constant, changed) {
    const box = element("input", { type: "checkbox", checked: constant.value, ariaLabel: label });
    box.onchange = () => {
        constant.value = box.checked;
        changed();
    };
    return element("label", { className: "truth" }, box, element("span"));
}

function valueField(label, constant, changed) {
    if (constant.kind === "truth") return truthField(label, constant, changed);
    const field = textField(label, constant.value, typed => {
        constant.value = constant.kind === "number" ? typed.trim() : typed;
        field.setCustomValidity(field.title = faultOfValue(constant));
        changed();
    });
    field.className = constant.kind;
    field.maxLength = 255;
    return field;
}
