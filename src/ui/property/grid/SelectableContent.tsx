import { type ReactNode, useMemo, useState } from "react";
import { Select } from "#ui/kit/input/Select.tsx";
import "./SelectableContent.css";

/** One of several contents. */
export interface SelectableContentDefinition {
  /** Unique among them. */
  readonly id: string;
  readonly label: string;
  readonly render: () => ReactNode;
}

interface SharedProps {
  /** In the order in which they are offered. */
  readonly children: readonly SelectableContentDefinition[];
  readonly selectAriaLabel?: string;
  readonly disabled?: boolean;
}

export interface ControlledSelectableContentProps extends SharedProps {
  /** The first one is shown when there is none with this id. */
  readonly selectedContentId?: string;
  readonly onSelectedContentIdChanged?: (id: string) => void;
}

/** Shows one of several contents, with a list above it to choose another. */
export function ControlledSelectableContent({
  children,
  selectedContentId,
  onSelectedContentIdChanged,
  selectAriaLabel,
  disabled,
}: ControlledSelectableContentProps) {
  const selected = children.find(({ id }) => id === selectedContentId) ?? children[0];
  const options = useMemo(() => children.map(({ id, label }) => ({ value: id, label })), [children]);
  return (
    <div className="components-selectable-content">
      <div className="components-selectable-content-header">
        {selected && (
          <Select
            className="components-selectable-content-selector"
            size="small"
            aria-label={selectAriaLabel}
            value={selected.id}
            options={options}
            disabled={disabled}
            onChange={(id) => onSelectedContentIdChanged?.(id)}
          />
        )}
      </div>
      <div className="components-selectable-content-wrapper">{selected?.render()}</div>
    </div>
  );
}

export interface SelectableContentProps extends SharedProps {
  readonly defaultSelectedContentId?: string;
}

/** Like `ControlledSelectableContent`, but keeps the choice itself. */
export function SelectableContent({ defaultSelectedContentId, ...props }: SelectableContentProps) {
  const [selectedId, setSelectedId] = useState(defaultSelectedContentId);
  return (
    <ControlledSelectableContent {...props} selectedContentId={selectedId} onSelectedContentIdChanged={setSelectedId} />
  );
}
