import { memberName } from "#core/errors/memberName.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { BridgeDrawing, type SupportState } from "./BridgeDrawing.tsx";
import type { HostView, LogRecord } from "./useHost.ts";
import "./HostScreen.css";

export interface HostScreenProps {
  readonly host: HostView;
  readonly onReload: () => void;
}

/** What the running host knows of itself. */
export function HostScreen({ host, onReload }: HostScreenProps) {
  const { root, backend, apps, isOnline, logRecords, rootFailure, backendFailure } = host;
  const silent = getSilentPart(rootFailure !== undefined, backendFailure !== undefined);
  const facts = {
    Profile: root?.profileName,
    Environment: root?.environment,
    Version: backend?.lumaroVersion,
    Apps: apps && (apps.join(", ") || "none"),
    "Log level": root?.logLevel,
  };
  return (
    <main className="host">
      <header>
        <ProductMark />
        <h1>{root?.title ?? document.title}</h1>
        <p
          role="status"
          className={isOnline === undefined ? "network" : isOnline ? "network online" : "network offline"}
        >
          {isOnline === undefined ? "Looking for the internet" : isOnline ? "Online" : "Offline"}
        </p>
      </header>
      <div className="processes">
        <BridgeDrawing supports={[getState(root, rootFailure), getState(backend, backendFailure)]} />
        <Process name="Root" details={root && "connected"} failure={rootFailure} />
        <Process
          name="Backend"
          details={backend && `connected, on Node ${backend.nodeVersion}`}
          failure={backendFailure}
        />
      </div>
      {silent && (
        <div role="alert" className="failure">
          {silent} doesn’t answer.
          <button type="button" onClick={onReload}>
            Reload
          </button>
        </div>
      )}
      <dl className="facts">
        {Object.entries(facts).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value ?? "…"}</dd>
          </div>
        ))}
      </dl>
      <Log records={logRecords} />
    </main>
  );
}

function getSilentPart(hasRootFailed: boolean, hasBackendFailed: boolean): string | undefined {
  if (hasRootFailed) return hasBackendFailed ? "Lumaro" : "The root process";
  return hasBackendFailed ? "The backend" : undefined;
}

function getState(answer: object | undefined, failure: string | undefined): SupportState {
  if (failure !== undefined) return "failed";
  return answer ? "standing" : "awaited";
}

interface ProcessProps {
  readonly name: string;
  readonly details: string | undefined;
  readonly failure: string | undefined;
}

function Process({ name, details, failure }: ProcessProps) {
  return (
    <p className={failure === undefined ? "process" : "process failed"}>
      <strong>{name}</strong> {failure ?? details ?? "…"}
    </p>
  );
}

function Log({ records }: { readonly records: readonly LogRecord[] }) {
  return (
    <section className="log" aria-labelledby="log-title">
      <h2 id="log-title">Log</h2>
      <div className="records">
        <ol>
          {records.map(({ number, level, category, message, metadata }) => {
            const levelName = memberName(LogLevel, level) ?? "";
            return (
              <li key={number} className={levelName.toLowerCase()}>
                <span className="level">{levelName}</span> <span className="category">{category}</span>{" "}
                <span className="message">
                  {message} {metadata && <span className="metadata">{metadata}</span>}
                </span>
              </li>
            );
          })}
        </ol>
      </div>
    </section>
  );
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
