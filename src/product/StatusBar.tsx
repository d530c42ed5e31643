/*
 * Draws a one-row footer from its props and keeps no state of its own. Whether the log is open
 * comes in as a prop, and a click on the button only calls back, so the owner has to flip the
 * value.
 */
import { SvgInfo } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import type { HostView } from "./host/useHost.ts";
import { text } from "./texts.ts";
import { ToolPrompt } from "./view/ToolPrompt.tsx";
import "./StatusBar.css";

export interface StatusBarProps {
  readonly host: HostView;
  readonly selectedCount: number;
  readonly isLogOpen: boolean;
  readonly onToggleLog: () => void;
}

/** What the active tool expects, what is selected, and whether there is a connection. */
export function StatusBar({ host: { isOnline }, selectedCount, isLogOpen, onToggleLog }: StatusBarProps) {
  // Undefined means that no check has answered yet, so it mustn't be shown as offline. The word
  // serves twice: "offline" gives both the CSS class and the text key "status.offline".
  const network = isOnline === undefined ? "waiting" : isOnline ? "online" : "offline";
  return (
    <footer className="status">
      <SvgInfo />
      <div className="prompt">
        <ToolPrompt />
      </div>
      {selectedCount > 0 && <span className="field">{text("status.selected", { count: selectedCount })}</span>}
      <Button
        styleType="borderless"
        size="small"
        aria-expanded={isLogOpen}
        aria-controls={isLogOpen ? "host-log" : undefined}
        onClick={onToggleLog}
      >
        {text("status.log")}
      </Button>
      <span role="status" className={`field network ${network}`}>
        {text(`status.${network}`)}
      </span>
    </footer>
  );
}
