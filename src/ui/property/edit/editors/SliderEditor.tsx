/*
 * Edits a number by dragging a thumb, and works out the labels along the track. Movement goes out
 * through onUpdate without a commit, and the final onChange reports the number once more and then
 * commits it.
 */
import { PropertyEditorParamTypes, type SliderEditorParams } from "#frontend/property/PropertyDescription.ts";
import { Slider } from "#ui/kit/input/Slider.tsx";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import type { NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import { findParams } from "#ui/property/edit/findParams.ts";

/** A number between two limits. */
export function SliderEditor({
  metadata,
  value,
  onChange,
  commit,
  disabled,
  id,
  label,
}: EditorProps<EditorMetadata, NumericEditorValue>) {
  const params = findParams<SliderEditorParams>(metadata, PropertyEditorParamTypes.Slider);
  // These defaults also serve a property without slider parameters, which then runs from 0 to 100.
  const { minimum = 0, maximum = 100, step } = params ?? {};
  const change = ([number]: readonly number[]) => onChange({ rawValue: number, displayValue: "" });
  return (
    <Slider
      id={id}
      values={[value?.rawValue ?? minimum]}
      min={minimum}
      max={maximum}
      step={step}
      disabled={disabled}
      tickLabels={params && getTickLabels(params)}
      thumbProps={() => ({ "aria-label": label })}
      onUpdate={change}
      onChange={(values) => {
        // The value goes out before the commit, so that the owner has it by then.
        change(values);
        commit?.();
      }}
    />
  );
}

/** Returns the texts along a slider; nothing when it has none. */
export function getTickLabels({
  minimum,
  maximum,
  showTicks,
  showTickLabels,
  getTickCount,
  getTickValues,
  formatTick = String,
}: SliderEditorParams): string[] | undefined {
  if (!showTicks || !showTickLabels) return undefined;
  // A tick count wins over a list of tick values, which is asked for only when the count is
  // missing or not positive.
  const count = getTickCount?.() ?? 0;
  if (count <= 0) return getTickValues?.().map((tick) => formatTick(tick));
  // The count is the number of gaps, so there is one label more: from 0 to 100 with a count of 4
  // gives 0, 25, 50, 75 and 100.
  return Array.from({ length: count + 1 }, (_, i) => formatTick(minimum + (i * (maximum - minimum)) / count));
}
