/*
 * Shows the host's state as a list of facts above its log records. Everything comes from the one
 * `HostView` passed in, and nothing is kept here, so a new view is all it takes to update the
 * panel.
 */
import { memberName } from "#core/errors/memberName.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import type { HostView } from "./useHost.ts";
import "./HostLog.css";

/** What the running host knows of itself, and what it has logged. */
export function HostLog({ host }: { readonly host: HostView }) {
  const { root, backend, apps, logRecords, rootFailure, backendFailure } = host;
  // A failure takes precedence over "connected". A fact still undefined is shown as "…", while an
  // empty list of apps is known and reads "none".
  const facts = {
    Root: rootFailure ?? (root && "connected"),
    Backend: backendFailure ?? (backend && `connected, on Node ${backend.nodeVersion}`),
    Profile: root?.profileName,
    Environment: root?.environment,
    Version: backend?.lumaroVersion,
    Apps: apps && (apps.join(", ") || "none"),
    "Log level": root?.logLevel,
  };
  return (
    <section id="host-log" className="log" aria-label="Log">
      <dl>
        {Object.entries(facts).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value ?? "…"}</dd>
          </div>
        ))}
      </dl>
      <div className="records">
        <ol>
          {logRecords.map(({ number, level, category, message, metadata }) => {
            // In lower case the name is also the record's class, for styling by level. A level
            // without a name leaves both empty.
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
