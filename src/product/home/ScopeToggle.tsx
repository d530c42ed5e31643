/*
 * Draws one button for each scope and reports a click on another one to the parent, which holds
 * the choice.
 */
import { ButtonGroup } from "#ui/kit/input/ButtonGroup.tsx";
import { text } from "./texts.ts";
import "./ScopeToggle.css";

/** Which projects are listed: those of people's own lists, or all. */
const scopes = [
  { value: "recents", labelKey: "projects.recent" },
  { value: "favorites", labelKey: "projects.favorites" },
  { value: "", labelKey: "projects.all" },
] as const;
/**
 * Follows from the list above, so that a new entry there is allowed here at once.
 */
export type Scope = (typeof scopes)[number]["value"];

export interface ScopeToggleProps {
  readonly scope: Scope;
  readonly onChange: (scope: Scope) => void;
}

/**
 * A click on the pressed button does nothing, so onChange never gets the present scope.
 */
export function ScopeToggle({ scope, onChange }: ScopeToggleProps) {
  return (
    <ButtonGroup role="toolbar" aria-label={text("projects.which")} className="scope-toggle">
      {scopes.map(({ value, labelKey }) => (
        <button
          key={value}
          type="button"
          aria-pressed={value === scope}
          onClick={() => value !== scope && onChange(value)}
        >
          {text(labelKey)}
        </button>
      ))}
    </ButtonGroup>
  );
}
