#include "vexa/assistant/room.h"

#include "vexa/assistant/answers/web_search.h"
#include "vexa/assistant/chat/chat.h"
#include "vexa/assistant/search/search_bar.h"
#include "vexa/assistant/tutorials/tutorials.h"
#include "vexa/assistant/whats_new.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

void installAssistant(CVEXAApp& application) {
    application.frame().pane(Command::chatPane).setContent(new CChat);
    application.one<CUstToolbar>();
    application.one<CChatTutorials>();
    application.one<WhatsNew>();
    searchKey(); // so that it does not lie readable until the first search
}

}
