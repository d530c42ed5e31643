/*
 * Shows the record of one form item as the content of a popup card: a header with icon, id and
 * close button, then the title and a list of details. The icon comes from the item's layer in the
 * map's state, while priority and due date are first put into words by `parsePriority` and
 * `describeDueDate`. Clicks are left to the callbacks of the parent.
 */
import type { PinRecord } from "#clients/site/siteRecords.ts";
import { Picture } from "#features/provisioning/sitemap/controls/Picture.tsx";
import { useMapSelector } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { SvgClose, SvgUpload } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { describeDueDate } from "./describeDueDate.ts";
import { getPriorityColor, parsePriority } from "./priorities.ts";

export interface SymbolPopupContentProps {
  readonly pin: PinRecord;
  readonly layerId: string;
  /**
   * Receives the record's `id`, although the link shows its `formId`. Without this callback the
   * `formId` is plain text.
   */
  readonly onIdClick?: (id: string) => void;
  readonly onClose: () => void;
}

/** Stands for what an item doesn't have. */
const missing = "-";

/** What is known of a form item. */
export function SymbolPopupContent({ pin, layerId, onIdClick, onClose }: SymbolPopupContentProps) {
  const { translate } = useSiteMapTranslation();
  // `undefined` when the state has no such layer; the header then has no icon.
  const layer = useMapSelector(({ layers }) => layers.find(({ id }) => id === layerId));
  // "2 - High" gives level 2, which sets the colour, and the text "High". Text without a level is
  // shown whole, with the muted colour.
  const priority = parsePriority(pin.priority ?? "");
  // Closed items are not marked as overdue, however old their date is.
  const due = describeDueDate(pin.dueDate ?? "", pin.isClosed, translate);
  return (
    <>
      <header>
        {layer?.iconSrc && <Picture imageId={layer.iconSrc} className="mapls-api-icon" />}
        {onIdClick ? (
          <Anchor onClick={() => onIdClick(pin.id)}>{pin.formId}</Anchor>
        ) : (
          <span className="mapls-popup-id">{pin.formId}</span>
        )}
        <span className="gap" />
        {!pin.isSynced && <SvgUpload aria-label={translate("popup.notSent")} fill="var(--dxu-warning)" />}
        <IconButton styleType="borderless" label={translate("common.close")} onClick={onClose}>
          <SvgClose />
        </IconButton>
      </header>
      <h2>{pin.title}</h2>
      <dl>
        <dt>{translate("popup.priority")}</dt>
        <dd>
          <span className="mapls-priority" style={{ background: getPriorityColor(priority.value) }} />
          {priority.text || missing}
        </dd>
        <dt>{translate("popup.status")}</dt>
        <dd>{pin.status || missing}</dd>
        <dt>{translate("popup.assignedTo")}</dt>
        <dd>{pin.assignedTo || missing}</dd>
        <dt>{translate("dates.due")}</dt>
        <dd data-overdue={due.isOverdue || undefined}>{due.text}</dd>
      </dl>
    </>
  );
}
