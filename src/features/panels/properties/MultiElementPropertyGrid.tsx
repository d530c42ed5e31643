import { type ComponentProps, type ComponentType, type ReactNode, useCallback, useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { type InstanceKey, Key } from "#features/presentation/keys/Key.ts";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import { SvgArrowUp, SvgList } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import type { IPropertyDataProvider } from "#ui/property/grid/PropertyData.ts";
import type { ElementAccess } from "./ElementAccess.ts";
import { ElementList } from "./ElementList.tsx";
import { PropertyGridContent, type PropertyGridContentProps } from "./PropertyGridContent.tsx";
import { usePropertyGridTranslation } from "./propertyGridTexts.ts";

export interface MultiElementPropertyGridProps
  extends Omit<PropertyGridContentProps, "headerControls" | "onBackButtonClick"> {
  /** What is selected. Another list leads back from all that was opened. `undefined` for more than people can look through. */
  readonly instanceKeys: readonly InstanceKey[] | undefined;
  readonly access: ElementAccess;
  /** Buttons in the header of what is selected. */
  readonly selectionControls?: ReactNode;
  /** Stands in place of the button that leads to what an element is a part of. Keep it the same between renders. */
  readonly ancestorsNavigationControls?: AncestorsNavigationControls;
}

/** Drawn for elements that are a part of another one, which `navigateUp` opens. */
export type AncestorsNavigationControls = ComponentType<{ readonly navigateUp: () => void }>;

/** Lists the instances of a selection for the grid, unless there are more than people can look through. */
export function listSelected(keys: KeySet | undefined): readonly InstanceKey[] | undefined {
  return keys && keys.size > maxListedElements ? undefined : [...(keys ?? [])].filter(Key.isInstanceKey);
}

/** With more selected elements, there is no list of them. */
const maxListedElements = 5000;

/** The list of the selected elements, or one element. */
type OpenedView = "list" | InstanceKey;

/** The properties of all selected elements. From there people open one of them, or what it is a part of, and go back. */
export function MultiElementPropertyGrid({
  instanceKeys,
  access,
  selectionControls,
  ancestorsNavigationControls = ParentButton,
  ...grid
}: MultiElementPropertyGridProps) {
  const { translate } = usePropertyGridTranslation();
  const [opened, setOpened] = useState<{ readonly of: typeof instanceKeys; readonly views: readonly OpenedView[] }>();
  if (!instanceKeys) return <PropertyGridContent {...grid} headerControls={selectionControls} />;
  const views = opened?.of === instanceKeys ? opened.views : [];
  const open = (view: OpenedView) => setOpened({ of: instanceKeys, views: [...views, view] });
  const goBack = () => setOpened({ of: instanceKeys, views: views.slice(0, -1) });
  const view = views.at(-1);
  const renderNavigation = (instanceKey: InstanceKey) => (
    <AncestorsNavigation
      access={access}
      instanceKey={instanceKey}
      onOpen={open}
      controls={ancestorsNavigationControls}
    />
  );
  if (view === "list")
    return <ElementList access={access} instanceKeys={instanceKeys} onSelect={open} onBackButtonClick={goBack} />;
  if (view)
    return (
      <SingleElementPropertyGrid
        {...grid}
        key={view.id}
        title={undefined}
        instanceKey={view}
        createDataProvider={access.createDataProvider}
        headerControls={renderNavigation(view)}
        onBackButtonClick={goBack}
      />
    );
  const controls = (
    <>
      {selectionControls}
      {instanceKeys.length > 1 && (
        <IconButton styleType="borderless" label={translate("element-list.title")} onClick={() => open("list")}>
          <SvgList />
        </IconButton>
      )}
      {instanceKeys.length === 1 && renderNavigation(instanceKeys[0])}
    </>
  );
  return <PropertyGridContent {...grid} headerControls={controls} />;
}

interface AncestorsNavigationProps {
  readonly access: ElementAccess;
  readonly instanceKey: InstanceKey;
  readonly onOpen: (parent: InstanceKey) => void;
  readonly controls: AncestorsNavigationControls;
}

function AncestorsNavigation({ access, instanceKey, onOpen, controls: Controls }: AncestorsNavigationProps) {
  const findParent = useCallback(async () => {
    try {
      return await access.getParentInstanceKey(instanceKey);
    } catch (error) {
      // The properties are there without it.
      UnexpectedErrors.handle(error);
      return undefined;
    }
  }, [access, instanceKey]);
  const { value: parent, inProgress } = useDebouncedAsyncValue(findParent);
  return parent && !inProgress && <Controls navigateUp={() => onOpen(parent)} />;
}

function ParentButton({ navigateUp }: ComponentProps<AncestorsNavigationControls>) {
  const { translate } = usePropertyGridTranslation();
  return (
    <IconButton styleType="borderless" label={translate("header.parent")} onClick={navigateUp}>
      <SvgArrowUp />
    </IconButton>
  );
}

export interface SingleElementPropertyGridProps extends Omit<PropertyGridContentProps, "dataProvider"> {
  readonly instanceKey: InstanceKey;
  readonly createDataProvider: ElementAccess["createDataProvider"];
}

/** The properties of one element, whatever is selected. */
export function SingleElementPropertyGrid({
  instanceKey,
  createDataProvider,
  ...grid
}: SingleElementPropertyGridProps) {
  const [dataProvider, setDataProvider] = useState<IPropertyDataProvider>();
  useEffect(() => {
    const created = createDataProvider(instanceKey);
    setDataProvider(created);
    return () => created[Symbol.dispose]();
  }, [createDataProvider, instanceKey]);
  return dataProvider && <PropertyGridContent {...grid} dataProvider={dataProvider} />;
}
