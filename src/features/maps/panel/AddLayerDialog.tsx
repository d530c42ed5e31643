/*
 * Shows a modal form for a map service, checks the service, and attaches it to a view as a map
 * layer. `openAddLayerDialog` does the closing and attaching, while the form keeps the fields and
 * calls `onAdd` only after the check has found the source valid. Otherwise the dialog stays open
 * and names the problem. If the service wants a sign-in, fields for it appear, and the next submit
 * sends the same source with credentials.
 */
import { type FormEvent, useEffect, useId, useRef, useState } from "react";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { rememberOwnServer } from "#features/maps/access/rememberMapServers.ts";
import { UnencryptedWarning } from "#features/maps/access/UnencryptedWarning.tsx";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerSource, MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { Input } from "#ui/kit/input/Input.tsx";
import { InputGrid, Label, LabelledInput } from "#ui/kit/input/InputGrid.tsx";
import { LabelledSelectField } from "#ui/kit/input/LabelledSelect.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import {
  guessLayerFormat,
  type LayerFormatId,
  layerFormatIds,
  readServiceAddress,
  suggestLayerName,
} from "./layerAddress.ts";

const { translate } = mapLayersTexts;
/**
 * Opening and closing have to use the same id, otherwise `close` wouldn't find the dialog.
 */
const dialogId = "lumaro:addMapLayer";

/** Asks for the address of a map service, and adds it to a view as the topmost layer. */
export function openAddLayerDialog(viewport: ScreenViewport): void {
  const close = () => UiFramework.dialogs.modal.closeById(dialogId);
  const add = (settings: ImageMapLayerSettings) => {
    close();
    // The view may have been disposed while the dialog was open or the check was running. The
    // dialog closes in either case.
    if (viewport.isDisposed) return;
    rememberOwnServer(settings.url);
    viewport.displayStyle.attachMapLayer({ settings, mapLayerIndex: { index: -1, isOverlay: false } });
  };
  UiFramework.dialogs.modal.open(<AddLayerDialog onAdd={add} onCancel={close} />, dialogId);
}

/**
 * Each name is also the last part of a text key under `AddLayer.problems`, so a new one needs a
 * text as well.
 */
type Problem = "credentials" | "signIn" | "untrusted" | "tiles" | "format" | "address";

/**
 * Being a full `Record`, this stops compiling when a status is added without an entry here. Both
 * format statuses lead to the same message.
 */
const problems: Readonly<Record<MapLayerSourceStatus, Problem | undefined>> = {
  [MapLayerSourceStatus.Valid]: undefined,
  [MapLayerSourceStatus.InvalidCredentials]: "credentials",
  [MapLayerSourceStatus.RequireAuth]: "signIn",
  [MapLayerSourceStatus.UntrustedOrigin]: "untrusted",
  [MapLayerSourceStatus.InvalidTileTree]: "tiles",
  [MapLayerSourceStatus.InvalidFormat]: "format",
  [MapLayerSourceStatus.IncompatibleFormat]: "format",
  [MapLayerSourceStatus.InvalidUrl]: "address",
};

interface AddLayerDialogProps {
  readonly onAdd: (settings: ImageMapLayerSettings) => void;
  readonly onCancel: () => void;
}

function AddLayerDialog({ onAdd, onCancel }: AddLayerDialogProps) {
  const [address, setAddress] = useState("");
  const [name, setName] = useState("");
  // Stays undefined until people pick a kind themselves; from then on their choice wins over the
  // guess from the address.
  const [chosenFormat, setChosenFormat] = useState<LayerFormatId>();
  const [userName, setUserName] = useState("");
  const [password, setPassword] = useState("");
  const [problem, setProblem] = useState<Problem>();
  // Is never set back while the dialog is open, so the fields and what was typed in them survive a
  // further failed try.
  const [needsSignIn, setNeedsSignIn] = useState(false);
  const [isChecking, setIsChecking] = useState(false);
  const form = useId();
  // A ref and not state, because `submit` must see the current value after its `await`, and a
  // state variable would still have the value of the render in which it started.
  const isOpen = useRef(true);
  useEffect(() => {
    // React's strict mode runs the cleanup and then the effect again on mounting in development.
    // Without this line the ref would stay false there, and each result would be dropped.
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  // Derived on each render and not stored, so the kind shown follows the address while people
  // type. WMS is the fallback when nothing can be guessed.
  const formatId = chosenFormat ?? guessLayerFormat(address) ?? "WMS";

  const submit = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const { url, layerId } = readServiceAddress(address.trim());
    // A password without a user name is not passed on.
    const credentials = needsSignIn && userName !== "" ? { userName, password } : {};
    const source = MapLayerSource.fromJSON({
      name: name.trim(),
      url,
      formatId,
      ...credentials,
    });
    // Nothing happens when no source can be made from the fields. A submit during a running check
    // is ignored too, so that one service isn't added twice.
    if (!source || isChecking) return;
    setIsChecking(true);
    setProblem(undefined);
    // A server that breaks off, or sends something else, counts as one that isn't there.
    const { status, subLayers } = await AppServices.mapLayerFormatRegistry
      .validateSource({ source, ignoreCache: true })
      .catch(() => ({ status: MapLayerSourceStatus.InvalidUrl, subLayers: undefined }));
    // The dialog was closed during the check, so the result must neither touch its state nor add a
    // layer that people have cancelled.
    if (!isOpen.current) return;
    setIsChecking(false);
    if (status === MapLayerSourceStatus.Valid) {
      // Many services have a name of their own, as the group of all that they show.
      const groups = subLayers?.filter(({ parent, children }) => parent === undefined && children?.length) ?? [];
      // Only a single group at the top can name the whole service; with two or more, neither would
      // be right for all of it.
      const ownName = groups.length === 1 ? groups[0].title : undefined;
      // The layer that the address points to. Groups are passed over, so an address that points to
      // a group shows the service as a whole.
      const chosen = subLayers?.find(({ id, children }) => id === layerId && !children?.length);
      // Uses `||` because an empty name field gives an empty string, which `??` would accept. The
      // order is the typed name, the chosen layer, the service's own group, then the address.
      const layerName = source.name || chosen?.name || ownName || suggestLayerName(url);
      // With a chosen layer the other leaves are switched off, but groups stay on. If group 0
      // holds layers 2 and 3 and the address names 3, then 0 and 3 are visible and 2 is not.
      // Without one the sublayers keep the visibility the service gave them.
      const shown = chosen
        ? subLayers?.map((layer) => ({ ...layer, visible: layer === chosen || !!layer.children?.length }))
        : subLayers;
      const settings = new ImageMapLayerSettings({ name: layerName, url, formatId, subLayers: shown });
      // Credentials aren't among the constructor's properties here, so they must be set before the
      // settings are handed on.
      settings.setCredentials(source.userName, source.password);
      onAdd(settings);
      return;
    }
    // The message appears along with the new fields, as this status has a problem of its own.
    if (status === MapLayerSourceStatus.RequireAuth) setNeedsSignIn(true);
    setProblem(problems[status]);
  };

  return (
    <StandardDialog
      opened
      width={480}
      title={translate("AddLayer.title")}
      onClose={onCancel}
      buttonCluster={
        <>
          <Button onClick={onCancel}>{translate("AddLayer.cancel")}</Button>
          <Button type="submit" form={form} styleType="high-visibility" disabled={address.trim() === "" || isChecking}>
            {translate(isChecking ? "AddLayer.checking" : "AddLayer.add")}
          </Button>
        </>
      }
    >
      <form id={form} onSubmit={submit} autoComplete="off" style={{ display: "grid", gap: "0.75rem" }}>
        <InputGrid data-dxu-status={problem && "negative"}>
          <Label>{translate("AddLayer.address")}</Label>
          <Input
            value={address}
            setFocus
            spellCheck={false}
            placeholder="https://"
            onChange={({ target }) => {
              // A changed address makes the last check's message obsolete, so both are updated
              // together.
              setAddress(target.value);
              setProblem(undefined);
            }}
          />
          {problem && (
            <StatusMessage status="negative" role="alert">
              {translate(`AddLayer.problems.${problem}`)}
            </StatusMessage>
          )}
        </InputGrid>
        <LabelledSelectField
          label={translate("AddLayer.kind")}
          value={formatId}
          options={layerFormatIds.map((id) => ({ value: id, label: translate(`AddLayer.kinds.${id}`) }))}
          onChange={setChosenFormat}
        />
        <LabelledInput
          label={translate("AddLayer.name")}
          value={name}
          placeholder={suggestLayerName(address)}
          onChange={({ target }) => setName(target.value)}
        />
        {needsSignIn && (
          <>
            <InputGrid>
              <Label>{translate("Messages.SignIn.userName")}</Label>
              <Input value={userName} setFocus onChange={({ target }) => setUserName(target.value)} />
            </InputGrid>
            <LabelledInput
              label={translate("Messages.SignIn.password")}
              type="password"
              value={password}
              onChange={({ target }) => setPassword(target.value)}
            />
            <UnencryptedWarning url={address.trim()} />
          </>
        )}
      </form>
    </StandardDialog>
  );
}
