#pragma once

namespace vexa {

class CommandRouter;

void addProjectCommands(CommandRouter& commands); // new, open, close, settings
void addFileCommands(CommandRouter& commands);    // those that act on the files selected in the pane

}
