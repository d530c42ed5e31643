/*
 * Shows the buttons and icons of the kit and all that opens above the page: menus, popups,
 * dialogs, messages and toasts. The context menu, the popup, the dialog, the message box and the
 * window are controlled from here: a button sets their state, and their callbacks set it back. The
 * dropdown and the popover get no such state, and toasts are sent by calls on the toaster. The
 * browser test finds the buttons "Edit", "Dialog", "Negative" and "Informational" by these names,
 * so renaming one means changing the test.
 */
import { useState } from "react";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import * as icons from "#ui/kit/icons/icons.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { ContextMenuItem, GlobalContextMenu } from "#ui/kit/overlay/ContextMenu.tsx";
import { Dialog } from "#ui/kit/overlay/Dialog.tsx";
import { DropdownButton } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuDivider } from "#ui/kit/overlay/Menu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { MessageBox } from "#ui/kit/overlay/MessageBox.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { Popup } from "#ui/kit/overlay/Popup.tsx";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { useToaster } from "#ui/kit/overlay/Toaster.tsx";
import { Sample } from "./Sample.tsx";

/** Buttons, and what opens above the page. */
export function OverlaySamples() {
  // A hook may only be called while rendering, so the toaster is fetched here and the click
  // handlers below use it later.
  const toaster = useToaster();
  // The setter also closes: `openDialog(false)` is what Cancel, Close and the dialog's own
  // `onClose` call. The two buttons do nothing else, so they differ only in their look.
  const [isDialogOpen, openDialog] = useState(false);
  // Apart from the dialog's state, so that either can be open without the other. The button in the
  // message box and its `onClose` both set it back to false.
  const [isMessageOpen, openMessage] = useState(false);
  // Its button toggles instead of only opening: the window isn't modal, so the button can be
  // pressed again while the window is there. The first press turns false into true, the second
  // turns it back.
  const [isWindowOpen, openWindow] = useState(false);
  // Both the place of the context menu and whether it is open. A right-click at 300, 200 stores
  // `[300, 200]`, which opens the menu there; a selection or Escape stores `undefined`, which
  // closes it and lets x and y fall back to 0. The check is against `undefined`, so a click at 0,
  // 0 opens it as well.
  const [menuPoint, setMenuPoint] = useState<readonly [x: number, y: number]>();
  // The element the popup points at, and null while it is closed. It is state and not a ref,
  // because a change has to render the popup again. The first click stores the button itself,
  // taken from `currentTarget` and so independent of what inside it was hit; a second click finds
  // it stored and goes back to null.
  const [popupTarget, setPopupTarget] = useState<HTMLElement | null>(null);
  // The icons at the end come from all the exports of the icon module, so each export there must
  // be a component that can be drawn. Their names lose the first three letters: "SvgCursor" is
  // announced as "Cursor". A new icon turns up here without a change to this list.
  return (
    <>
      <Sample title="Buttons">
        <Button>Undo changes</Button>
        <Button styleType="high-visibility">
          Save <kbd>Ctrl S</kbd>
        </Button>
        <Button styleType="borderless" startIcon={<icons.SvgAdd />}>
          Add
        </Button>
        <Button disabled>Send</Button>
        <Button styleType="high-visibility" disabled>
          Save
        </Button>
        <Button size="small">Small</Button>
        <Button size="large">Large</Button>
        <IconButton label="Measure">
          <icons.SvgMeasure />
        </IconButton>
        <IconButton label="Select" styleType="borderless" aria-pressed>
          <icons.SvgCursor />
        </IconButton>
      </Sample>
      <Sample title="Menus">
        <DropdownButton
          menuItems={
            <>
              <MenuItem startIcon={<icons.SvgCopy />} shortcuts="Ctrl+C">
                ~Copy
              </MenuItem>
              <MenuItem startIcon={<icons.SvgDelete />} sublabel="Not for good">
                Delete
              </MenuItem>
              <MenuItem disabled>Send</MenuItem>
              <MenuDivider />
              <MenuItem isSelected>Show grid</MenuItem>
              <MenuItem
                subMenuItems={
                  <>
                    <MenuItem>Top</MenuItem>
                    <MenuItem>South</MenuItem>
                  </>
                }
              >
                Look from
              </MenuItem>
            </>
          }
        >
          Edit
        </DropdownButton>
        <Button
          onContextMenu={(event) => {
            // Keeps the browser's own context menu from opening along with ours.
            event.preventDefault();
            // These count from the corner of the visible area, not of the page: scrolling doesn't
            // add to them.
            setMenuPoint([event.clientX, event.clientY]);
          }}
        >
          Right-click here
        </Button>
        <GlobalContextMenu
          opened={menuPoint !== undefined}
          x={menuPoint?.[0] ?? 0}
          y={menuPoint?.[1] ?? 0}
          label="View"
          onSelect={() => setMenuPoint(undefined)}
          onEsc={() => setMenuPoint(undefined)}
        >
          <ContextMenuItem>Fit the view</ContextMenuItem>
          <ContextMenuItem>Isolate</ContextMenuItem>
        </GlobalContextMenu>
      </Sample>
      <Sample title="Popups">
        <Popover content={<p style={{ margin: "0.75rem" }}>12 changes wait to be sent.</p>} aria-label="Changes">
          <Button>Popover</Button>
        </Popover>
        <Button
          aria-expanded={popupTarget !== null}
          onClick={({ currentTarget }) => setPopupTarget(popupTarget ? null : currentTarget)}
        >
          Popup
        </Button>
        <Popup
          isOpen={popupTarget !== null}
          target={popupTarget}
          position={RelativePosition.BottomLeft}
          showArrow
          onClose={() => setPopupTarget(null)}
        >
          <p style={{ margin: "0.75rem" }}>Closes on Escape, and on a press elsewhere.</p>
        </Popup>
        <Button onClick={() => openDialog(true)}>Dialog</Button>
        <Dialog isOpen={isDialogOpen} onClose={() => openDialog(false)} trapFocus isDraggable>
          <Dialog.Backdrop />
          <Dialog.Main>
            <Dialog.TitleBar titleText="Close the model?" />
            <Dialog.Content>12 changes are not sent yet. They stay on this computer.</Dialog.Content>
            <Dialog.ButtonBar>
              <Button onClick={() => openDialog(false)}>Cancel</Button>
              <Button styleType="high-visibility" onClick={() => openDialog(false)}>
                Close
              </Button>
            </Dialog.ButtonBar>
          </Dialog.Main>
        </Dialog>
      </Sample>
      <Sample title="Messages and windows">
        <Button onClick={() => openMessage(true)}>Message box</Button>
        <MessageBox
          opened={isMessageOpen}
          severity={MessageSeverity.Warning}
          title="Two elements overlap"
          buttonCluster={<Button onClick={() => openMessage(false)}>Show them</Button>}
          onClose={() => openMessage(false)}
        >
          Wall 2.2 and Wall 2.10 share a corner.
        </MessageBox>
        <Button onClick={() => openWindow(!isWindowOpen)}>Movable window</Button>
        <StandardDialog
          opened={isWindowOpen}
          title="Notes"
          modal={false}
          resizable
          width="18rem"
          onClose={() => openWindow(false)}
        >
          The page goes on behind it.
        </StandardDialog>
      </Sample>
      <Sample title="Toasts">
        <Button onClick={() => toaster.positive("The changes are sent.")}>Positive</Button>
        <Button
          onClick={() =>
            toaster.informational("A newer version is there.", { link: { title: "Get it", onClick: () => {} } })
          }
        >
          Informational
        </Button>
        <Button onClick={() => toaster.warning("Two elements overlap.")}>Warning</Button>
        <Button onClick={() => toaster.negative("The changes can’t be sent: the hub doesn’t answer.")}>Negative</Button>
      </Sample>
      <Sample title="Icons">
        {Object.entries(icons).map(([name, Icon]) => (
          <Icon key={name} role="img" aria-label={name.slice(3)} />
        ))}
      </Sample>
    </>
  );
}
