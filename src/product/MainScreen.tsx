import { BackstageAppButton } from "#ui/bars/backstage/BackstageAppButton.tsx";
import { BackstageComposer } from "#ui/bars/backstage/BackstageComposer.tsx";
import { StatusBarComposer } from "#ui/bars/statusBar/StatusBarComposer.tsx";
import { Breadcrumbs, HeaderBreadcrumbs } from "#ui/kit/frame/Breadcrumbs.tsx";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { SvgStatusError } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import { HostContext } from "./host/HostContext.ts";
import { HostLog } from "./host/HostLog.tsx";
import type { HostView } from "./host/useHost.ts";
import { useLog } from "./host/useLog.ts";
import type { ModelView } from "./model/useModel.ts";
import { text } from "./texts.ts";
import { CommandField } from "./viewer/CommandField.tsx";
import { ScreenSwitch } from "./viewer/ScreenSwitch.tsx";
import { hostFields } from "./viewer/statusFields.tsx";
import { Workspace } from "./viewer/Workspace.tsx";
import "./MainScreen.css";

export interface MainScreenProps {
  readonly host: HostView;
  readonly model: ModelView;
  readonly onReload: () => void;
}

/** The window: which model is open, the screens to work on it, and how the host is doing. */
export function MainScreen({ host, model: { fileName, contents, failure, onRetry }, onReload }: MainScreenProps) {
  const hasContents = contents !== undefined && !contents.isEmpty;
  const silent = getSilentPart(host);
  const log = useLog(hasContents);

  return (
    <HostContext value={{ host, ...log }}>
      <div className="screen">
        <header className="title">
          {hasContents ? (
            <>
              <BackstageAppButton iconNode={<ProductMark />} />
              <BackstageComposer />
            </>
          ) : (
            <ProductMark />
          )}
          <HeaderBreadcrumbs
            aria-label={text("place")}
            items={[
              <h1 key="product" className="dxu-breadcrumbs-content">
                {host.root?.title ?? document.title}
              </h1>,
              ...(contents
                ? [
                    <Breadcrumbs.Item key="model" aria-current="page" title={contents.description}>
                      {contents.name}
                    </Breadcrumbs.Item>,
                  ]
                : []),
            ]}
          />
          {hasContents && contents.connection && (
            <>
              <ScreenSwitch varnix={contents.connection} />
              <CommandField />
            </>
          )}
        </header>
        <div className="failures">
          {silent && <Failure message={text(`silent.${silent}`)} action={text("reload")} onClick={onReload} />}
          {failure !== undefined && !silent && (
            <Failure
              message={text("cantOpen", { name: fileName, reason: failure })}
              action={text("retry")}
              onClick={onRetry}
            />
          )}
        </div>
        {hasContents ? (
          <Workspace contents={contents} />
        ) : (
          <main className="waiting">
            {failure === undefined && !contents && <ProgressRadial aria-hidden />}
            <p role="status" className="hint">
              {failure === undefined && text(contents ? "empty" : "opening")}
            </p>
          </main>
        )}
        {!hasContents && log.isLogOpen && (
          <section aria-label={text("status.log")}>
            <HostLog />
          </section>
        )}
        {!hasContents && (
          <footer className="status">
            <StatusBarComposer items={hostFields} />
          </footer>
        )}
      </div>
    </HostContext>
  );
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

function getSilentPart({ rootFailure, backendFailure }: HostView): "root" | "backend" | "both" | undefined {
  if (rootFailure !== undefined) return backendFailure === undefined ? "root" : "both";
  return backendFailure === undefined ? undefined : "backend";
}

/** The product's icon. */
function ProductMark() {
  return (
    <svg className="mark" viewBox="0 0 24 24" aria-hidden="true">
      <path d="M12 2 22 7.2 12 12.4 2 7.2Z" fill="var(--mark-top)" />
      <path d="M2 9 11.2 13.8V23L2 18Z" fill="var(--mark-left)" />
      <path d="M22 9 12.8 13.8V23L22 18Z" fill="var(--mark-right)" />
    </svg>
  );
}
