import type { KeyboardEvent } from "react";
import { memberName } from "#core/errors/memberName.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { text } from "#product/texts.ts";
import { useHostState } from "./HostContext.ts";
import "./HostLog.css";

/** What the running host knows of itself, and what it has logged. */
export function HostLog() {
  const { host, toggleLog } = useHostState();
  const { root, backend, apps, logRecords, rootFailure, backendFailure } = host;
  const closeByEscape = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    document.querySelector<HTMLElement>("[aria-controls=host-log]")?.focus();
    toggleLog();
  };
  const facts = {
    root: rootFailure ?? (root && text("log.connected")),
    backend: backendFailure ?? (backend && text("log.connectedTo", { version: backend.nodeVersion })),
    profile: root?.profileName,
    environment: root?.environment,
    version: backend?.lumaroVersion,
    apps: apps && (apps.join(", ") || text("log.none")),
    level: root?.logLevel,
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its button closes it, too
    <div id="host-log" className="log" onKeyDown={closeByEscape}>
      <dl>
        {(Object.keys(facts) as (keyof typeof facts)[]).map((name) => (
          <div key={name}>
            <dt>{text(`log.${name}`)}</dt>
            <dd>{facts[name] ?? "…"}</dd>
          </div>
        ))}
      </dl>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <div className="records" tabIndex={0}>
        <ol>
          {logRecords.map(({ number, level, category, message, metadata }) => {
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
    </div>
  );
}
