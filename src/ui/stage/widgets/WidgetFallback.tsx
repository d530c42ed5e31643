import { NonIdealState } from "#ui/kit/frame/Alert.tsx";
import { SvgError } from "#ui/kit/icons/errors/Error.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./WidgetFallback.css";

/** Stands in place of a widget or a content that fails while it is drawn. */
export function WidgetFallback() {
  const { translate } = useTranslation();
  return (
    <div role="alert" className="uifw-widget-fallback">
      <NonIdealState svg={<SvgError />} heading={translate("widget.errorMessage.unknownError")} />
    </div>
  );
}
