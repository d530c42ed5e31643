/*
 * Shows the project types as radio tiles and checks the one whose id equals `value`. The parent
 * holds the choice: a tile only passes its id to `onChange`. A `value` that matches no id leaves
 * every tile unchecked, which suits a form where nothing is chosen yet.
 */
import { RadioTile, RadioTileGroup } from "#ui/kit/input/Checkbox.tsx";

export interface ProjectType {
  readonly id: string;
  readonly name: string;
  readonly description?: string;
}

export interface ProjectTypeSelectionProps {
  readonly label: string;
  readonly value: string;
  readonly projectTypes: readonly ProjectType[];
  readonly onChange: (id: string) => void;
}

/** Lets people choose what kind of project it will be. */
export function ProjectTypeSelection({ label, value, projectTypes, onChange }: ProjectTypeSelectionProps) {
  return (
    <RadioTileGroup label={label} className="zpv-project-type-selection">
      {projectTypes.map(({ id, name, description }) => (
        <RadioTile
          key={id}
          className="zpv-project-type-option"
          name="zpv-project-type"
          label={name}
          description={description}
          checked={id === value}
          onChange={() => onChange(id)}
        />
      ))}
    </RadioTileGroup>
  );
}
