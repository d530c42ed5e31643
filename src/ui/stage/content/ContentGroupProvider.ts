import type { FrontstageConfig } from "#ui/stage/frontstage/FrontstageConfig.ts";
import type { ContentGroup, ContentGroupProps } from "./ContentGroup.ts";

/** Makes the contents of a screen each time it is activated. */
export abstract class ContentGroupProvider {
  abstract contentGroup(config: FrontstageConfig): Promise<ContentGroup>;

  /** Returns what to save of a group. */
  prepareToSaveProps(contentGroupProps: ContentGroupProps): ContentGroupProps {
    return contentGroupProps;
  }

  /** Returns a saved group as it is to be used now. */
  applyUpdatesToSavedProps(contentGroupProps: ContentGroupProps): ContentGroupProps {
    return contentGroupProps;
  }

  /** Called before the screen goes, to save what belongs to the group. */
  async onFrontstageDeactivated(): Promise<void> {}
}
