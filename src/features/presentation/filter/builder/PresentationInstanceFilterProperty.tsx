/*
 * Shows a property in a list of choices by its label, with a badge for its category if it has one.
 * Hovering over the badge opens a small table that tells apart properties with equal labels by
 * category, class and schema. Both parts get plain props and keep no state.
 */
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { TextBadge } from "#ui/kit/frame/TextBadge.tsx";
import { Tooltip } from "#ui/kit/overlay/Tooltip.tsx";
import "./PresentationInstanceFilterBuilder.css";

export interface PresentationInstanceFilterPropertyProps {
  readonly propertyDescription: PropertyDescription;
  readonly fullClassName: string;
  readonly categoryLabel?: string | undefined;
}

/** A property among those to choose from, with where it comes from. */
export function PresentationInstanceFilterProperty({
  propertyDescription: { displayLabel },
  fullClassName,
  categoryLabel,
}: PresentationInstanceFilterPropertyProps) {
  // An undefined or empty category label leaves out the badge and with it the tooltip, so class
  // and schema are then not shown either.
  return (
    <div className="presentation-filter-property">
      <span title={displayLabel}>{displayLabel}</span>
      {categoryLabel && (
        <Tooltip
          placement="bottom"
          content={<CategoryTooltipContent categoryLabel={categoryLabel} fullClassName={fullClassName} />}
          style={{ textAlign: "start" }}
        >
          <TextBadge backgroundColor="montecarlo">{categoryLabel}</TextBadge>
        </Tooltip>
      )}
    </div>
  );
}

export interface CategoryTooltipContentProps {
  readonly categoryLabel: string;
  readonly fullClassName: string;
}

export function CategoryTooltipContent({ categoryLabel, fullClassName }: CategoryTooltipContentProps) {
  const { translate } = usePresentationTranslation();
  // Expects the "Schema:Class" form: "Shop:Order" gives schema "Shop" and class "Order". Without a
  // colon the whole text counts as the schema, and the class cell stays empty.
  const [schemaName, className] = fullClassName.split(":");
  const rows = [
    [translate("instance-filter-builder.category"), categoryLabel],
    [translate("instance-filter-builder.class"), className],
    [translate("instance-filter-builder.schema"), schemaName],
  ];
  // The translated headers serve as row keys, so the three texts have to differ from each other.
  return (
    <table className="presentation-filter-property-origin">
      <tbody>
        {rows.map(([header, value]) => (
          <tr key={header}>
            <th>{header}</th>
            <td>{value}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
