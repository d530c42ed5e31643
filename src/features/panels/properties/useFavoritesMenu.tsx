/*
 * Provides the handler and the element of a context menu for favourite properties. A right click
 * leads to `open`, which finds the field of the property and whether it is a favourite, and only
 * then sets the state from which the menu is rendered. Choosing the item stores the change, and
 * the menu closes through `close`. The hooks run before the data provider is checked, so their
 * order stays the same when another kind of provider gets an empty result.
 */
import { type MouseEvent, type ReactNode, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { FavoritePropertiesScope } from "#features/presentation/favorites/FavoritePropertiesManager.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { PresentationPropertyDataProvider } from "#features/presentation/properties/PresentationPropertyDataProvider.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { SvgStar } from "#ui/kit/icons/icons.tsx";
import { ContextMenuItem, GlobalContextMenu } from "#ui/kit/overlay/ContextMenu.tsx";
import type { IPropertyDataProvider } from "#ui/property/grid/PropertyData.ts";
import { usePropertyGridTranslation } from "./propertyGridTexts.ts";

const { Global, Varnix } = FavoritePropertiesScope;

interface OpenedMenu {
  readonly x: number;
  readonly y: number;
  readonly field: Field;
  /**
   * Found once, when the menu opens. Both the text of the item and what it does go by this value,
   * so they agree.
   */
  readonly isFavorite: boolean;
}

interface FavoritesMenu {
  /** Absent where properties have no fields that could be favourites. */
  readonly onPropertyContextMenu?: (record: PropertyRecord, event: MouseEvent) => void;
  readonly menu?: ReactNode;
}

/** A menu that makes a property a favourite, in all models, or ends that. */
export function useFavoritesMenu(dataProvider: IPropertyDataProvider): FavoritesMenu {
  const { translate } = usePropertyGridTranslation();
  const [opened, setOpened] = useState<OpenedMenu>();
  if (!(dataProvider instanceof PresentationPropertyDataProvider)) return {};
  const { varnix } = dataProvider;
  const open = async ({ property }: PropertyRecord, x: number, y: number) => {
    const field = await dataProvider.getFieldByPropertyDescription(property);
    // A property without a field opens no menu, and an earlier one stays as it was.
    if (!field) return;
    setOpened({ x, y, field, isFavorite: await Presentation.favoriteProperties.hasAsync(field, varnix, Varnix) });
  };
  const toggle = ({ field, isFavorite }: OpenedMenu) =>
    isFavorite
      ? Presentation.favoriteProperties.remove(field, varnix, Varnix)
      : Presentation.favoriteProperties.add(field, varnix, Global);
  const close = () => setOpened(undefined);
  return {
    onPropertyContextMenu(record, event) {
      // Has to happen before anything is awaited: once the event has been dispatched, the
      // browser's own menu can't be prevented any more.
      event.preventDefault();
      open(record, event.clientX, event.clientY).catch(UnexpectedErrors.handle);
    },
    menu: opened && (
      <GlobalContextMenu opened x={opened.x} y={opened.y} onSelect={close} onEsc={close}>
        <ContextMenuItem icon={<SvgStar />} onSelect={() => void toggle(opened).catch(UnexpectedErrors.handle)}>
          {translate(opened.isFavorite ? "favorites.remove" : "favorites.add")}
        </ContextMenuItem>
      </GlobalContextMenu>
    ),
  };
}
