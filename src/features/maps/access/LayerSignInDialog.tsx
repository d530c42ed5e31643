import { type FormEvent, useId, useState } from "react";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { Logger } from "#core/logging/Logger.ts";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import {
  type MapLayerImageryProvider,
  MapLayerImageryProviderStatus,
} from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { reloadLayer } from "#frontend/maps/tree/imageryTreeSupplier.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { Input } from "#ui/kit/input/Input.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { UnencryptedWarning } from "./UnencryptedWarning.tsx";

const { translate } = mapLayersTexts;

/** Asks people for user name and password when the server of a layer wants them. */
export function askForCredentials(registry: MapLayerFormatRegistry): () => void {
  /** Layers whose dialog is open: several views may show the same one. */
  const open = new Set<string>();
  return registry.onProviderStatusChanged.addListener(({ status, _settings: settings }: MapLayerImageryProvider) => {
    const { url } = settings;
    if (status !== MapLayerImageryProviderStatus.RequireAuth || open.has(url)) return;
    open.add(url);
    const id = `lumaro:layerSignIn:${url}`;
    const close = () => {
      open.delete(url);
      UiFramework.dialogs.modal.closeById(id);
    };
    const signIn = (userName: string, password: string) => {
      close();
      setCredentials(settings, userName, password);
    };
    const address = URL.parse(url);
    const openPage = address ? registry.getAccessClient(settings.formatId)?.getSignIn?.(address) : undefined;
    const signInOnPage = async () => {
      if (!(await openPage?.())) return;
      close();
      for (const varnix of new Set(Array.from(AppServices.viewManager, (viewport) => viewport.varnix)))
        reloadLayer(settings, varnix);
    };
    UiFramework.dialogs.modal.open(
      <LayerSignInDialog
        settings={settings}
        onSignIn={signIn}
        onPageOpen={openPage && (() => signInOnPage().catch(logFailure))}
        onCancel={close}
      />,
      id,
    );
  });
}

/** People who have closed the page in the browser can open it again. */
function logFailure(error: unknown): void {
  Logger.logWarning("MapLayersFormats.ArcGIS", `Nobody has signed in to a map server: ${error}`);
}

/** Gives them to the same layer in all views. */
function setCredentials({ url, formatId }: ImageMapLayerSettings, userName: string, password: string): void {
  for (const { displayStyle } of AppServices.viewManager)
    for (const isOverlay of [false, true]) {
      const { backgroundLayers, overlayLayers } = displayStyle.settings.mapImagery;
      for (const [index, layer] of (isOverlay ? overlayLayers : backgroundLayers).entries())
        if (layer instanceof ImageMapLayerSettings && layer.url === url && layer.formatId === formatId)
          displayStyle.changeMapLayerCredentials({ index, isOverlay }, userName, password);
    }
}

interface LayerSignInDialogProps {
  readonly settings: ImageMapLayerSettings;
  readonly onSignIn: (userName: string, password: string) => void;
  /** Given where people can sign in at the server's own page. */
  readonly onPageOpen?: (() => void) | undefined;
  readonly onCancel: () => void;
}

function LayerSignInDialog({ settings, onSignIn, onPageOpen, onCancel }: LayerSignInDialogProps) {
  const [userName, setUserName] = useState(settings.userName ?? "");
  const [password, setPassword] = useState("");
  const form = useId();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (userName !== "") onSignIn(userName, password);
  };
  return (
    <StandardDialog
      opened
      width={420}
      title={translate("Messages.SignIn.title", { server: URL.parse(settings.url)?.host ?? settings.url })}
      onClose={onCancel}
      buttonCluster={
        <>
          <Button onClick={onCancel}>{translate("Messages.SignIn.cancel")}</Button>
          {onPageOpen && <Button onClick={onPageOpen}>{translate("Messages.SignIn.signInOnPage")}</Button>}
          <Button type="submit" form={form} styleType="high-visibility">
            {translate("Messages.SignIn.signIn")}
          </Button>
        </>
      }
    >
      <form id={form} onSubmit={submit} autoComplete="off" style={{ display: "grid", gap: "0.75rem" }}>
        <p style={{ margin: 0 }}>{translate("Messages.SignIn.message", { layer: settings.name })}</p>
        <InputGrid>
          <Label>{translate("Messages.SignIn.userName")}</Label>
          <Input value={userName} setFocus onChange={({ target }) => setUserName(target.value)} />
        </InputGrid>
        <InputGrid>
          <Label>{translate("Messages.SignIn.password")}</Label>
          <Input type="password" value={password} onChange={({ target }) => setPassword(target.value)} />
        </InputGrid>
        <UnencryptedWarning url={settings.url} />
      </form>
    </StandardDialog>
  );
}
