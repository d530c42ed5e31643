/*
 * Draws small corner marks for items. `Badge` picks one of three components by a number or a name,
 * and each of them can also be used alone. All three hide their drawing from screen readers and
 * put a translated name on the icon around it.
 */
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { Icon } from "./Icon.tsx";
import "./Badge.css";

export const BadgeType = { None: 0, TechnicalPreview: 1, New: 2 } as const;
export type BadgeType = (typeof BadgeType)[keyof typeof BadgeType];
export type BadgeKind = "technical-preview" | "new" | "deprecated";

/** The mark of an item that is new, not finished, or about to go. */
export function Badge({ type }: { readonly type?: BadgeType | BadgeKind }) {
  // Numbers and names lead to the same mark: 1 and "technical-preview" both end here. `None`,
  // which is 0, and a missing type match no line and draw nothing.
  if (type === BadgeType.TechnicalPreview || type === "technical-preview") return <TechnicalPreviewBadge />;
  if (type === BadgeType.New || type === "new") return <NewBadge />;
  if (type === "deprecated") return <DeprecatedBadge />;
  return null;
}

/** Fills the upper right half of the square. */
const triangle = "M0 0H16V16Z";
/**
 * Two half circles of radius 2 run from 9, 5 to 13, 5 and back: a circle around 11, 5. It is a
 * hole only under the "evenodd" fill rule, which the svg must set.
 */
const triangleWithHole = `${triangle}M9 5a2 2 0 1 0 4 0a2 2 0 1 0-4 0Z`;

export function TechnicalPreviewBadge() {
  return (
    <Icon
      className="core-badge core-badge-technicalPreviewBadge"
      role="img"
      aria-label={useTranslation().translate("badge.preview")}
    >
      <svg viewBox="0 0 16 16" aria-hidden>
        <linearGradient id="core-badge-gradient" x2="0" y2="1">
          <stop stopColor="#fce55a" />
          <stop offset="1" stopColor="#f5b400" />
        </linearGradient>
        <path d={triangle} fill="url(#core-badge-gradient)" stroke="#a87800" strokeWidth="0.5" />
        <circle cx="11" cy="5" r="2" fill="#3d2b00" />
      </svg>
    </Icon>
  );
}

export function NewBadge() {
  return (
    <Icon className="core-badge core-badge-newBadge" role="img" aria-label={useTranslation().translate("badge.new")}>
      <svg viewBox="0 0 16 16" fillRule="evenodd" aria-hidden>
        <path d={triangleWithHole} />
      </svg>
    </Icon>
  );
}

export function DeprecatedBadge() {
  // The bar cut out here is 5 wide and 1.6 high, centred on 11, 5 like the dot of the other
  // badges.
  return (
    <Icon
      className="core-badge core-badge-deprecatedBadge"
      role="img"
      aria-label={useTranslation().translate("badge.deprecated")}
    >
      <svg viewBox="0 0 16 16" fillRule="evenodd" aria-hidden>
        <path d={`${triangle}M8.5 4.2H13.5V5.8H8.5Z`} />
      </svg>
    </Icon>
  );
}
