/*
 * Draws a borderless button that opens the key-in palette through the app-wide
 * `VarnixApp.uiAdmin`; the shortcut is only announced and printed here, as this component sets up
 * no key handler.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { text } from "#product/texts.ts";
import { SvgConsole } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import "./CommandField.css";

/** Opens the list of all commands. */
export function CommandField() {
  return (
    <Button
      styleType="borderless"
      className="command-field"
      startIcon={<SvgConsole />}
      aria-haspopup="dialog"
      aria-label={text("findCommand")}
      aria-keyshortcuts="Control+F2"
      onClick={() => VarnixApp.uiAdmin.showKeyinPalette()}
    >
      <span className="command-name">
        {text("findCommand")} <kbd>Ctrl F2</kbd>
      </span>
    </Button>
  );
}
