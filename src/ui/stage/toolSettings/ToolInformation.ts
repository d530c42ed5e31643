import { UiError } from "#ui/kit/foundation/UiError.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { ToolSettingsManager } from "./ToolSettingsManager.ts";
import { ToolUiProvider } from "./ToolUiProvider.ts";

/** The id under which the provider is registered that shows the settings of most tools. */
const defaultProviderId = "DefaultToolSettings";

/** Finds what shows the settings of a tool. */
export class ToolInformation {
  readonly toolId: string;
  private provider: ToolUiProvider | undefined;

  constructor(toolId: string) {
    this.toolId = toolId;
  }

  /** Made when it is first asked for; `undefined` while the tool has no settings. */
  get toolUiProvider(): ToolUiProvider | undefined {
    if (this.provider) return this.provider;
    const { toolId } = this;
    const { useDefaultToolSettingsProvider, toolIdForToolSettings } = ToolSettingsManager;
    if (InternalConfigurableUiManager.isRegistered(toolId)) this.provider = this.create(toolId);
    else if (
      useDefaultToolSettingsProvider &&
      toolIdForToolSettings === toolId &&
      InternalConfigurableUiManager.isRegistered(defaultProviderId)
    )
      this.provider = this.create(defaultProviderId);
    return this.provider;
  }

  private create(classId: string): ToolUiProvider {
    const control = InternalConfigurableUiManager.create(classId, this.toolId);
    if (control instanceof ToolUiProvider) {
      control.initialize();
      return control;
    }
    throw new UiError(
      getLoggerCategory("ToolInformation"),
      `toolUiProvider: toolId '${this.toolId}' is registered to a control that is NOT a ToolUiProvider`,
    );
  }
}
