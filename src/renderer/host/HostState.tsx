import { BridgeDrawing, type SupportState } from "./BridgeDrawing.tsx";
import type { HostView } from "./useHost.ts";
import "./HostState.css";

export interface HostStateProps {
  readonly host: HostView;
  readonly isLogOpen: boolean;
  readonly onToggleLog: () => void;
}

/** How the host is, at a glance: both its processes carry the bridge. */
export function HostState({ host, isLogOpen, onToggleLog }: HostStateProps) {
  const { root, backend, isOnline, rootFailure, backendFailure } = host;
  const network = isOnline === undefined ? "waiting" : isOnline ? "online" : "offline";
  return (
    <footer className="host-state">
      <BridgeDrawing supports={[getState(root, rootFailure), getState(backend, backendFailure)]} />
      <div>
        <p role="status" className={network}>
          {{ waiting: "Looking for the internet", online: "Online", offline: "Offline" }[network]}
        </p>
        <button type="button" aria-expanded={isLogOpen} aria-controls="host-log" onClick={onToggleLog}>
          Log
        </button>
      </div>
    </footer>
  );
}

function getState(answer: object | undefined, failure: string | undefined): SupportState {
  if (failure !== undefined) return "failed";
  return answer ? "standing" : "awaited";
}
