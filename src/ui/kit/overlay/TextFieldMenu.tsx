import { type MouseEvent, type ReactNode, useState } from "react";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { PortalProvider } from "#ui/kit/theme/PortalProvider.tsx";
import { ContextMenuItem, GlobalContextMenu } from "./ContextMenu.tsx";

type TextField = HTMLInputElement | HTMLTextAreaElement;

interface OpenMenu {
  readonly field: TextField;
  readonly x: number;
  readonly y: number;
}

export interface TextFieldMenuProps {
  /** Pastes into the field, which has the focus. A page may not read the clipboard by itself. */
  readonly onPaste: () => void;
  readonly children?: ReactNode;
}

/** Gives the text fields below it a menu to cut, copy and paste, in place of the browser's. */
export function TextFieldMenu({ onPaste, children }: TextFieldMenuProps) {
  const [menu, setMenu] = useState<OpenMenu>();
  const open = (event: MouseEvent) => {
    const { target, clientX: x, clientY: y, defaultPrevented } = event;
    if (defaultPrevented || !isTextField(target)) return;
    event.preventDefault();
    target.focus();
    setMenu({ field: target, x, y });
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has its own ways to do what the menu does
    <div style={{ display: "contents" }} onContextMenu={open}>
      {children}
      {menu && <Menu {...menu} onPaste={onPaste} onClose={() => setMenu(undefined)} />}
    </div>
  );
}

/** Opens in the window of the field, which may be that of a panel. */
function Menu({
  field,
  x,
  y,
  onPaste,
  onClose,
}: OpenMenu & { readonly onPaste: () => void; readonly onClose: () => void }) {
  const { translate } = useTranslation();
  const isEditable = !field.readOnly && !field.disabled;
  const hasSelection = field.selectionStart !== field.selectionEnd;
  const act = (change: () => unknown) => () => {
    onClose();
    field.focus();
    change();
  };
  const run = (command: string) => act(() => field.ownerDocument.execCommand(command));
  const opened = (
    <GlobalContextMenu opened x={x} y={y} onSelect={onClose} onEsc={onClose}>
      <ContextMenuItem disabled={!isEditable || !hasSelection} onSelect={run("cut")}>
        {translate("textField.cut")}
      </ContextMenuItem>
      <ContextMenuItem disabled={!hasSelection} onSelect={run("copy")}>
        {translate("textField.copy")}
      </ContextMenuItem>
      <ContextMenuItem disabled={!isEditable} onSelect={act(onPaste)}>
        {translate("textField.paste")}
      </ContextMenuItem>
      <ContextMenuItem disabled={field.value === ""} onSelect={act(() => field.select())}>
        {translate("textField.selectAll")}
      </ContextMenuItem>
    </GlobalContextMenu>
  );
  const { ownerDocument } = field;
  if (ownerDocument === document) return opened;
  return <PortalProvider container={ownerDocument.querySelector<HTMLElement>(".dxu-root")}>{opened}</PortalProvider>;
}

/** Passwords are left alone: their text isn't for the clipboard. */
function isTextField(target: EventTarget): target is TextField {
  const { tagName = "", type = "" } = target as Partial<TextField>;
  return tagName === "TEXTAREA" || (tagName === "INPUT" && /^(text|search|url|tel|email|number)$/.test(type));
}
