/*
 * Renders an empty div and lets ViewStatistics fill it for the active viewport, anew whenever that
 * viewport changes.
 */
import { useEffect, useRef } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { developerTexts } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { ViewStatistics } from "./ViewStatistics.ts";

/** How fast the active view is drawn, and what it takes for that. */
export function DeveloperPanel() {
  const viewport = useActiveViewport();
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!viewport) return;
    let statistics: ViewStatistics | undefined;
    // The texts may arrive after the clean-up has run. Without this flag, statistics would then be
    // made that nobody disposes of.
    let isWanted = true;
    const show = () => {
      if (isWanted && element.current) statistics = new ViewStatistics(element.current, viewport);
    };
    const texts = developerTexts.initialized ? Promise.resolve() : developerTexts.initialize(AppServices.localization);
    // The catch comes before then, so a failure to load the texts is reported and the panel still
    // appears. The second handler takes errors from show itself.
    texts.catch(UnexpectedErrors.handle).then(show, UnexpectedErrors.handle);
    return () => {
      isWanted = false;
      statistics?.dispose();
    };
  }, [viewport]);
  return <div ref={element} className="devtools-panel" />;
}
