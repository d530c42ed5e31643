import type { ReactNode } from "react";
import { BaseFormat } from "#quantity/format/BaseFormat.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import { FormatTraits, getTraitStrings } from "#quantity/format/FormatTraits.ts";
import { FormatType } from "#quantity/format/FormatType.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { createCheckboxFormatPropEditor } from "./createFormatPropEditors.tsx";
import { FormatPrecision } from "./FormatPrecision.tsx";
import {
  DecimalSeparatorSelector,
  ScientificTypeSelector,
  SignOptionSelector,
  StationSizeSelector,
  ThousandsSelector,
  UomSeparatorSelector,
} from "./FormatSelectors.tsx";
import "./FormatPanel.css";

export interface FormatPanelProps {
  readonly formatProps: FormatProps;
  readonly onChange: (formatProps: FormatProps) => void;
  /** Further rows: each is a label and a control. */
  readonly children?: ReactNode;
}

/** How a format writes numbers, setting by setting. Those that its type has no use for aren't there. */
export function FormatPanel({ formatProps, onChange, children }: FormatPanelProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const format = new BaseFormat("");
  format.loadFormatProperties(formatProps);
  const { type, decimalSeparator, thousandSeparator } = format;
  const change = (changes: Partial<FormatProps>) => onChange({ ...formatProps, ...changes });
  const createTraitEditor = (trait: FormatTraits, label: string) =>
    createCheckboxFormatPropEditor(
      String(trait),
      label,
      formatProps,
      () => format.hasFormatTraitSet(trait),
      (props) => ({ ...props, formatTraits: getTraitStrings(format.formatTraits ^ trait) }),
      onChange,
    );
  return (
    <div className="components-quantityFormat-panel">
      <FormatPrecision formatProps={formatProps} onChange={onChange} />
      {type === FormatType.Scientific && (
        <Row label={translate("QuantityFormat.labels.scientificType")}>
          {(name) => (
            <ScientificTypeSelector
              {...name}
              type={format.scientificType}
              onChange={(scientificType) => change({ scientificType })}
            />
          )}
        </Row>
      )}
      {type === FormatType.Station && (
        <Row label={translate("QuantityFormat.labels.stationSize")}>
          {(name) => (
            <StationSizeSelector
              {...name}
              value={format.stationOffsetSize}
              onChange={(stationOffsetSize) => change({ stationOffsetSize })}
            />
          )}
        </Row>
      )}
      {type !== FormatType.Fractional && (
        <Row label={translate("QuantityFormat.labels.decimalSeparator")}>
          {(name) => (
            <DecimalSeparatorSelector
              {...name}
              separator={decimalSeparator}
              onChange={(chosen) =>
                change({ decimalSeparator: chosen, thousandSeparator: avoid(chosen, thousandSeparator) })
              }
            />
          )}
        </Row>
      )}
      {createTraitEditor(FormatTraits.Use1000Separator, translate("QuantityFormat.labels.groupDigits"))}
      {format.hasFormatTraitSet(FormatTraits.Use1000Separator) && (
        <Row label={translate("QuantityFormat.labels.thousandSeparator")}>
          {(name) => (
            <ThousandsSelector
              {...name}
              separator={thousandSeparator}
              onChange={(chosen) =>
                change({ thousandSeparator: chosen, decimalSeparator: avoid(chosen, decimalSeparator) })
              }
            />
          )}
        </Row>
      )}
      <Row label={translate("QuantityFormat.labels.sign")}>
        {(name) => (
          <SignOptionSelector
            {...name}
            signOption={format.showSignOption}
            onChange={(showSignOption) => change({ showSignOption })}
          />
        )}
      </Row>
      {createTraitEditor(FormatTraits.ShowUnitLabel, translate("QuantityFormat.labels.showUnit"))}
      {format.hasFormatTraitSet(FormatTraits.ShowUnitLabel) && (
        <Row label={translate("QuantityFormat.labels.uomSeparator")}>
          {(name) => (
            <UomSeparatorSelector
              {...name}
              separator={format.uomSeparator}
              onChange={(uomSeparator) => change({ uomSeparator })}
            />
          )}
        </Row>
      )}
      {children}
    </div>
  );
}

interface RowProps {
  readonly label: string;
  readonly children: (name: { readonly "aria-label": string }) => ReactNode;
}

function Row({ label, children }: RowProps) {
  return (
    <>
      <span className="uicore-label">{label}</span>
      {children({ "aria-label": label })}
    </>
  );
}

/** Returns the other separator unless it is the chosen one: nobody could read such numbers. */
function avoid(chosen: string, other: string): string {
  if (other !== chosen) return other;
  return chosen === "." ? "," : ".";
}
