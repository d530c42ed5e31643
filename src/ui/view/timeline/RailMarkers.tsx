import type { MarkedDate } from "./timelineTexts.tsx";

export interface RailMarkersProps {
  readonly showToolTip: boolean;
  /** Where the tooltip is along the rail, from 0 to 1. */
  readonly percent: number;
  readonly tooltipText: string;
  readonly markDate?: MarkedDate;
}

/** What lies over the rail of a timeline: a tooltip, and a marked date. */
export function RailMarkers({ showToolTip, percent, tooltipText, markDate }: RailMarkersProps) {
  return (
    <div className="components-timeline-rail-marker-container">
      {showToolTip && (
        <div className="components-timeline-tooltip" style={{ left: `${Math.round(percent * 100)}%` }}>
          <span className="tooltip-text">{tooltipText}</span>
        </div>
      )}
      {markDate && (
        <div
          className="components-timeline-date-marker"
          data-testid="test-date-marker"
          style={{ left: `${Math.round(markDate.datePercentage * 100)}%` }}
        >
          {markDate.dateMarker}
        </div>
      )}
    </div>
  );
}
