/*
 * Renders a tree inside a failure guard and hands that guard an alert with a retry button as its
 * fallback. The button raises a counter that serves as the guard's reset key, so a first press
 * turns 1 into 2.
 */
import { type ReactNode, useState } from "react";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { NonIdealState } from "#ui/kit/frame/Alert.tsx";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { SvgError } from "#ui/kit/icons/errors/Error.tsx";
import { Button } from "#ui/kit/input/Button.tsx";

/** Says so when a tree can't be shown, and has people try again. */
export function TreeFailureGuard({ children }: { readonly children: ReactNode }) {
  const { translate } = useTreeWidgetTranslation();
  // The number itself is never shown; it matters only that it differs after each press.
  const [attempt, setAttempt] = useState(1);
  const errorState = (
    <NonIdealState
      role="alert"
      svg={<SvgError />}
      heading={translate("errorState.title")}
      description={translate("errorState.description")}
      actions={
        <Button styleType="high-visibility" onClick={() => setAttempt(attempt + 1)}>
          {translate("errorState.retryButtonLabel")}
        </Button>
      }
    />
  );
  return (
    <FailureGuard resetKey={attempt} fallback={errorState}>
      {children}
    </FailureGuard>
  );
}
