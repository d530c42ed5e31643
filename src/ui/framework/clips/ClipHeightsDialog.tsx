/*
 * Shows a modal form for the two z heights of a cut's shape. The heights are read from the
 * decoration once, held as editor values while people type, and written back as one range on
 * submit. The low end has to lie below the high end before the OK button works, and a submit
 * closes the dialog only when the decoration accepts the range.
 */
import { type FormEvent, useId, useState } from "react";
import type { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import type { NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
import { QuantityInput, useQuantityInfoOf } from "#ui/property/quantity/QuantityEditor.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";

const translate = (key: string) => coreToolTexts.translate(`ViewClip.Heights.${key}`);

export interface ClipHeightsDialogProps {
  readonly decoration: ViewClipDecoration;
  readonly onClose: () => void;
}

/** Lets people type the heights between which a cut shows the model. */
export function ClipHeightsDialog({ decoration, onClose }: ClipHeightsDialogProps) {
  const { translate: translateButton } = useTranslation();
  // The initializer runs on the first render alone, so a cut that changes while the dialog is open
  // doesn't overwrite what was typed.
  const [[low, high], setHeights] = useState(() => readHeights(decoration));
  // The buttons are handed over apart from the form, so the OK button submits it through this id;
  // the inputs add their name to it to match their labels.
  const form = useId();
  const { defaultFormatter, parser } = useQuantityInfoOf(decoration.clipView.varnix, QuantityType.Coordinate);
  // Equal heights fail too, as does an end without a number: 2.5 and 8 pass, 9 and 8 don't.
  const isBelow = low.rawValue !== undefined && high.rawValue !== undefined && low.rawValue < high.rawValue;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (low.rawValue === undefined || high.rawValue === undefined || !isBelow) return;
    // A range that is turned down leaves the dialog open with what was typed.
    if (decoration.doClipShapeSetZExtents(Range1d.createXX(low.rawValue, high.rawValue))) onClose();
  };
  // Each change replaces one end and keeps the other from this render.
  const ends = [
    { name: "High", value: high, change: (next: NumericEditorValue) => setHeights([low, next]) },
    { name: "Low", value: low, change: (next: NumericEditorValue) => setHeights([next, high]) },
  ];
  return (
    <StandardDialog
      opened
      width={360}
      title={translate("Title")}
      onClose={onClose}
      buttonCluster={
        <>
          <Button onClick={onClose}>{translateButton("dialog.cancel")}</Button>
          <Button type="submit" form={form} styleType="high-visibility" disabled={!isBelow}>
            {translateButton("dialog.ok")}
          </Button>
        </>
      }
    >
      <form id={form} onSubmit={submit} autoComplete="off" style={{ display: "grid", gap: "0.75rem" }}>
        {ends.map(({ name, value, change }) => (
          <InputGrid key={name}>
            <Label htmlFor={form + name}>{translate(name)}</Label>
            <QuantityInput
              id={form + name}
              value={value}
              onChange={change}
              formatter={defaultFormatter}
              parser={parser}
            />
          </InputGrid>
        ))}
        {!isBelow && <StatusMessage status="negative">{translate("Wrong")}</StatusMessage>}
      </form>
    </StandardDialog>
  );
}

function readHeights(decoration: ViewClipDecoration): readonly [low: NumericEditorValue, high: NumericEditorValue] {
  const heights = Range1d.createNull();
  // The call is made for the range it fills in, not for its answer.
  decoration.isClipShapeAlignedWithWorldUp(heights);
  const [low, high] = [heights.low, heights.high].map((rawValue) => ({ rawValue, displayValue: "" }));
  return [low, high];
}
