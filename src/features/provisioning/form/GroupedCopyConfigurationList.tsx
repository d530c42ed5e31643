/*
 * Renders a template's parts as groups of checkboxes, each with a note that says why it is locked
 * or what it still needs. The component keeps no state: the graph prop answers what is enabled,
 * required or missing, and a click hands the graph returned by `set` to `onChange`. A tick shows
 * only once the parent passes that graph back in.
 */
import { useMemo } from "react";
import type { CopyConfiguration } from "#clients/provisioning/provisioningRecords.ts";
import { text } from "#features/provisioning/provisioningTexts.ts";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import type { CopyConfigurationGraph } from "./CopyConfigurationGraph.ts";
import { formatList } from "./formatList.ts";
import { getConfigurationName } from "./getConfigurationName.ts";
import "./form.css";

export interface GroupedCopyConfigurationListProps {
  readonly copyConfigurations: CopyConfigurationGraph;
  readonly onChange: (graph: CopyConfigurationGraph) => void;
  readonly labelledBy: string;
}

/** The parts of a template, of which people choose those to copy. */
export function GroupedCopyConfigurationList({
  copyConfigurations: graph,
  onChange,
  labelledBy,
}: GroupedCopyConfigurationListProps) {
  // The memo depends on the identity of the graph, so a graph changed in place would keep its old
  // groups on screen.
  const groups = useMemo(() => graph.getGroupedAndSorted(), [graph]);
  // A required part gets just the "always" note. Otherwise only a part that is off lists what it
  // misses; an enabled one ends with `false`, which React renders as nothing.
  const renderNote = ({ id }: CopyConfiguration) => {
    if (graph.isRequired(id)) return text("template.always");
    const missing = graph.isEnabled(id) ? [] : graph.getMissing(id);
    return missing.length > 0 && text("template.needs", { names: formatList(missing.map(getConfigurationName)) });
  };
  return (
    <ul className="zpv-copy-configuration-list" aria-labelledby={labelledBy}>
      {groups.map(({ key, configurations }) => (
        <li key={key} className="zpv-copy-configuration-group">
          {configurations.map((configuration) => (
            <div key={configuration.id} className="zpv-generic-list">
              <Checkbox
                label={getConfigurationName(configuration)}
                checked={graph.isEnabled(configuration.id)}
                disabled={graph.isRequired(configuration.id)}
                aria-describedby={`zpv-note-${configuration.id}`}
                onChange={({ target }) => onChange(graph.set(configuration.id, target.checked))}
              />
              <span id={`zpv-note-${configuration.id}`} className="zpv-hint">
                {renderNote(configuration)}
              </span>
            </div>
          ))}
        </li>
      ))}
    </ul>
  );
}
