import type { ReactNode } from "react";
import { StatusBarComposer } from "#ui/bars/statusBar/StatusBarComposer.tsx";
import { ContentToolWidgetComposer, ViewToolWidgetComposer } from "#ui/bars/toolbar/ToolbarAreas.tsx";
import { EmphasisNote } from "#ui/framework/emphasize/EmphasisNote.tsx";
import { ContentGroup, type ContentGroupProps } from "#ui/stage/content/ContentGroup.ts";
import { ContentGroupProvider } from "#ui/stage/content/ContentGroupProvider.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import type { FrontstageConfig, FrontstageProvider } from "#ui/stage/frontstage/FrontstageConfig.ts";
import type { StatusBarItem } from "#ui/stage/items/StatusBarItem.ts";

export interface StandardFrontstageProps {
  readonly id: string;
  readonly contentGroupProps: ContentGroupProps | ContentGroupProvider;
  readonly usage?: string;
  /** 1 unless given. Raise it to drop the layouts that people have saved for older ones. */
  readonly version?: number;
  /** Stands at the top left of the view. */
  readonly cornerButton?: ReactNode;
  readonly hideNavigationAid?: boolean;
  readonly hideToolSettings?: boolean;
  readonly hideStatusBar?: boolean;
}

const noFields: readonly StatusBarItem[] = [];

/** Returns the bars of a screen: all that is in them comes from items providers. */
export function createStandardBars({
  id,
  cornerButton,
  hideNavigationAid,
  hideToolSettings,
  hideStatusBar,
}: Omit<StandardFrontstageProps, "contentGroupProps">): Pick<
  FrontstageConfig,
  "contentManipulation" | "viewNavigation" | "toolSettings" | "statusBar"
> {
  return {
    contentManipulation: {
      id: `${id}-contentManipulationTools`,
      content: <ContentToolWidgetComposer cornerButton={cornerButton} note={<EmphasisNote />} />,
    },
    viewNavigation: {
      id: `${id}-viewNavigationTools`,
      content: <ViewToolWidgetComposer hideNavigationAid={hideNavigationAid} />,
    },
    toolSettings: hideToolSettings
      ? undefined
      : { id: `${id}-toolSettings`, label: () => frameworkTexts.translate("toolSettings.label") },
    statusBar: hideStatusBar ? undefined : { id: `${id}-statusBar`, content: <StatusBarComposer items={noFields} /> },
  };
}

export const FrontstageUtilities = {
  /** Returns a screen with a panel at each side, and all bars. What is in them comes from items providers. */
  createStandardFrontstage(props: StandardFrontstageProps): FrontstageProvider {
    const { id, contentGroupProps, usage, version = 1 } = props;
    const isProvider = contentGroupProps instanceof ContentGroupProvider;
    return {
      id,
      frontstageConfig: () => ({
        id,
        version,
        usage,
        contentGroup: isProvider ? contentGroupProps : new ContentGroup(contentGroupProps),
        leftPanel: {},
        rightPanel: {},
        topPanel: {},
        bottomPanel: {},
        ...createStandardBars(props),
      }),
    };
  },
};
