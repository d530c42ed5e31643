/*
 * Offers editing to those who may write to the project's models, and removal to those with a local
 * copy. With neither, or offline, no menu is drawn.
 */
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { SvgMore } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { openEditModelDialog } from "./EditModelDialog.tsx";
import { removeLocalCopy } from "./removeLocalCopy.ts";
import { text } from "./texts.ts";

/** What else people can do with a model, besides opening it. */
export function ModelMenu({ varnix }: { readonly varnix: VarnixRecord }) {
  // Follows the set of local copies, so the entry goes away once the copy has left it.
  const isHere = useLocalModels(({ copies }) => copies.has(varnix.id));
  // The permissions are those for the project in the app state, not for this one model.
  const canWrite = useAppState(({ daxelPermissions }) => daxelPermissions.includes("varnixs_write"));
  // A status not yet known leaves the menu in place.
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  // The hub has to know that a copy is gone.
  if (isOffline || (!isHere && !canWrite)) return null;
  // Past the check above at least one condition holds, so the menu has an entry. The other may be
  // `false`, which React doesn't draw.
  return (
    <DropdownMenu
      menuItems={[
        canWrite && (
          <MenuItem key="edit" onClick={() => openEditModelDialog(varnix)}>
            {text("editVarnix.title")}
          </MenuItem>
        ),
        isHere && (
          <MenuItem key="remove" onClick={() => removeLocalCopy(varnix).catch(reportFailure)}>
            {text("removeCopy.action")}
          </MenuItem>
        ),
      ]}
    >
      <IconButton className="more" label={text("more", { name: varnix.name })}>
        <SvgMore />
      </IconButton>
    </DropdownMenu>
  );
}
