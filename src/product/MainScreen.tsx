import type { ReactElement, ReactNode } from "react";
import { getCommandName } from "#common/host/getCommandName.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { BackstageAppButton } from "#ui/bars/backstage/BackstageAppButton.tsx";
import { BackstageComposer } from "#ui/bars/backstage/BackstageComposer.tsx";
import { StatusBarComposer } from "#ui/bars/statusBar/StatusBarComposer.tsx";
import { NestedFrontstageAppButton } from "#ui/framework/frontstage/NestedFrontstageAppButton.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { Breadcrumbs, HeaderBreadcrumbs } from "#ui/kit/frame/Breadcrumbs.tsx";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { SvgStatusError } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { HostContext } from "./host/HostContext.ts";
import { HostLog } from "./host/HostLog.tsx";
import type { HostView } from "./host/useHost.ts";
import { useLog } from "./host/useLog.ts";
import type { ModelView } from "./model/useModel.ts";
import { ProductMark } from "./page/ProductMark.tsx";
import { homeElementId } from "./page/toggleFullScreen.ts";
import { useAppState } from "./state/useAppState.ts";
import { text } from "./texts.ts";
import { CommandField } from "./viewer/CommandField.tsx";
import { ScreenSwitch } from "./viewer/ScreenSwitch.tsx";
import { hostFields } from "./viewer/statusFields.tsx";
import { Workspace } from "./viewer/Workspace.tsx";
import "./MainScreen.css";

export interface MainScreenProps {
  readonly host: HostView;
  readonly model: ModelView;
  /** The way to the other models. */
  readonly home?: HomeParts;
  readonly onReload: () => void;
}

/** What home adds to the page. */
export interface HomeParts {
  /** Whether one of its screens is shown. */
  readonly isShown: boolean;
  /** The name of the place where the open model is. */
  readonly place: string;
  /** The name of a screen that shows this place, such as its map. */
  readonly screen?: string;
  readonly onOpen: () => void;
  /** Leads from one of its screens to another. */
  readonly sidebar: ReactNode;
  /** Stands at the end of the header. */
  readonly account: ReactNode;
}

/** The window: where people are, the active screen, and how the host is doing. */
export function MainScreen({ host, model, home, onReload }: MainScreenProps) {
  const { contents, failure } = model;
  const hasContents = contents !== undefined;
  const isHome = home?.isShown === true;
  const isWaiting = !hasContents && !isHome;
  const silent = getSilentPart(host);
  const hasPanels = hasContents && !isHome;
  const log = useLog(hasPanels);
  // Others know a shared model by this name, whatever its file says.
  const name = useAppState(({ varnix }) => varnix?.name) ?? contents?.name ?? model.name;

  return (
    <HostContext value={{ host, ...log }}>
      <div id={homeElementId} className="screen">
        <header className="title" data-nz-region>
          {hasPanels ? <AppCorner /> : <ProductMark />}
          <HeaderBreadcrumbs
            aria-label={text("place")}
            items={getPlaces({ name, contents }, home, host.root?.title ?? document.title)}
          />
          {hasPanels && contents.connection && <ScreenSwitch varnix={contents.connection} />}
          <span className="gap" />
          {(isHome ? home.sidebar : contents?.connection) && <CommandField />}
          {home?.account}
        </header>
        <div className="failures">
          {silent && (
            <Failure
              message={[text(`silent.${silent}`), ...describeRemoval(host)].join(" ")}
              action={text("reload")}
              onClick={onReload}
            />
          )}
          {failure !== undefined && !silent && (
            <Failure
              message={text("cantOpen", { name: model.name, reason: failure })}
              action={text("retry")}
              onClick={model.onRetry}
            />
          )}
        </div>
        <div className="body">
          {isHome && home.sidebar}
          {isWaiting && (
            <main className="waiting">
              {model.isOpening && <ProgressRadial aria-hidden />}
              <p role="status" className="hint">
                {model.isOpening && text("opening")}
              </p>
            </main>
          )}
          <Workspace contents={contents} hidden={isWaiting} />
        </div>
        {!hasPanels && log.isLogOpen && (
          <section aria-label={text("status.log")}>
            <HostLog />
          </section>
        )}
        {isWaiting && (
          <footer className="status">
            <StatusBarComposer items={hostFields} />
          </footer>
        )}
      </div>
    </HostContext>
  );
}

/** Returns the way to what is shown: the product itself at home, or else the open model and where it is. */
function getPlaces(
  { name, contents }: Pick<ModelView, "name" | "contents">,
  home: HomeParts | undefined,
  productName: string,
): ReactElement[] {
  const current = (label: string, title?: string) => (
    <h1 key="current" className="dxu-breadcrumbs-content" aria-current="page" title={title}>
      {label}
    </h1>
  );
  if (home?.isShown && home.screen === undefined) return [current(productName)];
  const shown = current(home?.screen ?? name, home?.screen ? undefined : contents?.description);
  if (!home) return [shown];
  return [
    <Breadcrumbs.Item key="home" onClick={home.onOpen}>
      {home.place}
    </Breadcrumbs.Item>,
    shown,
  ];
}

interface FailureProps {
  readonly message: string;
  /** What can be done about it. */
  readonly action: string;
  readonly onClick: () => void;
}

function Failure({ message, action, onClick }: FailureProps) {
  return (
    <div role="alert">
      <Icon fill="negative">
        <SvgStatusError />
      </Icon>
      <span>{message}</span>
      <Button onClick={onClick}>{action}</Button>
    </div>
  );
}

function getSilentPart(host: HostView): "root" | "backend" | "both" | undefined {
  const isBackendSilent = host.isBackendSilent || host.backendFailure !== undefined;
  if (host.rootFailure !== undefined) return isBackendSilent ? "both" : "root";
  return isBackendSilent ? "backend" : undefined;
}

/** Says how to remove apps: the code of one may be what keeps the backend busy, after each start again. */
function describeRemoval({ isBackendSilent, apps = [] }: HostView): string[] {
  if (!isBackendSilent || apps.length === 0) return [];
  const command = getCommandName(getHostBridge()._rootProcess.initOptions.appIsPackaged);
  const commands = apps.map((id) => `${command} apps remove ${id}`).join(", ");
  return [DaxelLumaroLocalization.translate("DaxelLumaro:notRespondingDialog.apps"), commands];
}

/** Opens the application's menu, or leads back from a screen that was opened from another one. */
function AppCorner() {
  const screen = useActiveFrontstageDef();
  if (screen && screen === UiFramework.frontstages.activeNestedFrontstage) return <NestedFrontstageAppButton />;
  return (
    <>
      <BackstageAppButton iconNode={<ProductMark />} />
      <BackstageComposer />
    </>
  );
}
