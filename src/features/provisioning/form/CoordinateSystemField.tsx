import { useMemo, useState } from "react";
import type { SelectedCrs } from "#clients/provisioning/provisioningRecords.ts";
import type { CoordinateReferenceSystem } from "#common/geo/CoordinateReferenceSystem.ts";
import { text } from "#features/provisioning/provisioningTexts.ts";
import { useCoordinateSystems } from "#features/provisioning/queries/useQueries.ts";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";
import { ComboBox } from "#ui/kit/input/ComboBox.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { filterCoordinateSystems } from "./filterCoordinateSystems.ts";
import { selectText } from "./selectText.ts";

/** More than people read. The whole list has thousands. */
const maxShown = 100;
const none = "";

export interface CoordinateSystemFieldProps {
  readonly value: SelectedCrs | undefined;
  readonly onChange: (system: SelectedCrs | undefined) => void;
  /** Offers only systems for this place, in degrees. */
  readonly range?: LowAndHighXY;
  /** Whether a model gets the system, so that its coordinates have to be converted. */
  readonly isForModel?: boolean;
  readonly disabled?: boolean;
}

/** Lets people choose the coordinate system of a survey, by words of its name or by its number. */
export function CoordinateSystemField({
  value,
  onChange,
  range,
  isForModel = false,
  disabled,
}: CoordinateSystemFieldProps) {
  const { data: systems = [], error } = useCoordinateSystems();
  const [searched, setSearched] = useState("");
  const options = useMemo(() => {
    const found = filterCoordinateSystems(systems, { text: searched, excludeDeprecated: true, range, limit: maxShown });
    const others = found.filter(({ id }) => id !== value?.id);
    return [
      ...(value
        ? [
            { value: none, label: text("common.none") },
            { value: value.id, label: value.name, sublabel: value.id },
          ]
        : []),
      ...others.map((system) => {
        const isRefused = isForModel && system.needsGrid === true;
        const sublabel = isRefused ? text("crs.needsGrid", { id: system.id }) : describe(system);
        return { value: system.id, label: system.name, sublabel, disabled: isRefused };
      }),
    ];
  }, [systems, searched, range, value, isForModel]);
  return (
    <InputGrid>
      <Label disabled={disabled}>{text("daxelForm.crs")}</Label>
      <ComboBox
        options={options}
        value={value?.id ?? null}
        filterFunction={keep}
        onSearch={setSearched}
        onChange={(id) => {
          const name = options.find((option) => option.value === id)?.label;
          onChange(id === none || name === undefined ? undefined : { id, name });
        }}
        inputProps={{ name: "crs", disabled, placeholder: text("common.none"), onFocus: selectText }}
      />
      {error && <StatusMessage status="negative">{text("crs.failed")}</StatusMessage>}
    </InputGrid>
  );
}

/** Places in older surveys are known to some metres only: they don't quite fit on the map. */
function describe({ id, description, accuracy = 0 }: CoordinateReferenceSystem): string | undefined {
  if (accuracy < 5) return description;
  return text("crs.accuracy", { id, metres: Math.ceil(accuracy) });
}

/** The options are filtered already. */
function keep<T>(options: T): T {
  return options;
}
