/*
 * Shows the properties of the selection in the active model connection. The outer component sets
 * up the contexts and the failure guard, the next one creates the data provider and disposes it,
 * and the innermost lets that provider follow the selection and passes the resulting keys to the
 * grid. The same factory makes a further provider for an element opened on its own. The factory
 * must keep its identity between renders, since a new one replaces the provider.
 */
import { useEffect, useMemo, useState } from "react";
import { TelemetryContextProvider, type TelemetryListener } from "#features/panels/tree/widget/TelemetryContext.tsx";
import {
  NavigationPropertyEditorContext,
  useNavigationPropertyEditorContextProviderProps,
} from "#features/presentation/editors/NavigationPropertyTargetEditor.tsx";
import { SchemaMetadataContextProvider } from "#features/presentation/editors/SchemaMetadataContext.tsx";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { PresentationPropertyDataProvider } from "#features/presentation/properties/PresentationPropertyDataProvider.ts";
import { usePropertyDataProviderWithUnifiedSelection } from "#features/presentation/properties/usePropertyDataProviderWithUnifiedSelection.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NonIdealState } from "#ui/kit/frame/Alert.tsx";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { SvgError } from "#ui/kit/icons/errors/Error.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { VarnixConnectionContext } from "#ui/property/quantity/VarnixConnectionContext.ts";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import { createElementAccess } from "./ElementAccess.ts";
import {
  listSelected,
  MultiElementPropertyGrid,
  type MultiElementPropertyGridProps,
} from "./MultiElementPropertyGrid.tsx";
import { usePropertyGridTranslation } from "./propertyGridTexts.ts";
import { PreferencesContext, type PreferencesStorage } from "./useEmptyValuesSetting.ts";

export interface PropertyGridComponentProps
  extends TelemetryListener,
    Omit<MultiElementPropertyGridProps, "dataProvider" | "access" | "instanceKeys" | "title"> {
  /** Keeps what people prefer. */
  readonly preferencesStorage: PreferencesStorage;
  /** The selection to follow; that of the page unless given. */
  readonly selectionStorage?: SelectionStorage;
  /** Makes what the properties come from. Keep it the same between renders. */
  readonly createDataProvider?: (varnix: VarnixConnection) => PresentationPropertyDataProvider;
}

/**
 * Stands outside the components to be the same function at every render. Made inside, it would be
 * a new dependency each time, and the provider would be disposed and created again after each
 * render.
 */
const createDefaultDataProvider = (varnix: VarnixConnection) => new PresentationPropertyDataProvider({ varnix });
const getSchemaContext = ({ schemaContext }: VarnixConnection) => schemaContext;

/** What is known of the selected elements of the model that people work on. */
export function PropertyGridComponent({
  preferencesStorage,
  onPerformanceMeasured,
  onFeatureUsed,
  ...grid
}: PropertyGridComponentProps) {
  const varnix = useActiveVarnixConnection();
  // Only its change matters: a retry raises it, say from 1 to 2, which gives the guard a new
  // resetKey.
  const [attempt, setAttempt] = useState(1);
  if (!varnix) return null;
  return (
    <FailureGuard resetKey={attempt} fallback={<ErrorState onRetry={() => setAttempt(attempt + 1)} />}>
      <SchemaMetadataContextProvider varnix={varnix} schemaContextProvider={getSchemaContext}>
        <VarnixConnectionContext value={varnix}>
          <TelemetryContextProvider onPerformanceMeasured={onPerformanceMeasured} onFeatureUsed={onFeatureUsed}>
            <PreferencesContext value={preferencesStorage}>
              <ConnectedPropertyGrid {...grid} varnix={varnix} />
            </PreferencesContext>
          </TelemetryContextProvider>
        </VarnixConnectionContext>
      </SchemaMetadataContextProvider>
    </FailureGuard>
  );
}

type GridProps = Omit<PropertyGridComponentProps, "preferencesStorage" | keyof TelemetryListener> & {
  readonly varnix: VarnixConnection;
};

function ConnectedPropertyGrid(props: GridProps) {
  const { varnix, createDataProvider = createDefaultDataProvider } = props;
  const [dataProvider, setDataProvider] = useState<PresentationPropertyDataProvider>();
  // Runs after the first render, so at first there is no provider and nothing is drawn. When the
  // connection or the factory changes, React runs the cleanup, which disposes the old provider,
  // before it creates the next.
  useEffect(() => {
    const created = createDataProvider(varnix);
    setDataProvider(created);
    return () => created[Symbol.dispose]();
  }, [varnix, createDataProvider]);
  return dataProvider && <UnifiedSelectionPropertyGrid {...props} dataProvider={dataProvider} />;
}

/**
 * Repeats the default for createDataProvider because the parent spreads its own props, where an
 * absent factory is still undefined.
 */
function UnifiedSelectionPropertyGrid({
  varnix,
  createDataProvider = createDefaultDataProvider,
  selectionStorage,
  dataProvider,
  ...grid
}: GridProps & { readonly dataProvider: PresentationPropertyDataProvider }) {
  const { translate } = usePropertyGridTranslation();
  const { keys, isOverLimit } = usePropertyDataProviderWithUnifiedSelection({ dataProvider, selectionStorage });
  // listSelected returns a new array at each call, and MultiElementPropertyGrid forgets the opened
  // views when it gets another array. Without the memo, any render here would lead people back to
  // the whole selection.
  const instanceKeys = useMemo(() => listSelected(keys), [keys]);
  // A new access would look up labels and parents again and replace the provider of an opened
  // element, so it changes only with its inputs.
  const access = useMemo(
    () =>
      createElementAccess(varnix, (key) => {
        // An element gets a provider of its own, as setting keys on the shared one would replace
        // those of the selection. Whoever asks for it disposes it.
        const single = createDataProvider(varnix);
        single.keys = new KeySet(key);
        return single;
      }),
    [varnix, createDataProvider],
  );
  const editorContext = useNavigationPropertyEditorContextProviderProps(varnix, dataProvider);
  // Comes after the hooks, as React needs the same ones called at each render.
  if (isOverLimit) return <p className="pg-hint">{translate("selection.too-many-elements-selected")}</p>;
  // A subject among the remaining props takes precedence over keys, as the spread comes after it.
  return (
    <NavigationPropertyEditorContext value={editorContext}>
      <MultiElementPropertyGrid
        subject={keys}
        {...grid}
        dataProvider={dataProvider}
        access={access}
        instanceKeys={instanceKeys}
      />
    </NavigationPropertyEditorContext>
  );
}

function ErrorState({ onRetry }: { readonly onRetry: () => void }) {
  const { translate } = usePropertyGridTranslation();
  return (
    <NonIdealState
      role="alert"
      svg={<SvgError />}
      heading={translate("error")}
      description={translate("generic-error-description")}
      actions={
        <Button styleType="high-visibility" onClick={onRetry}>
          {translate("retry")}
        </Button>
      }
    />
  );
}
