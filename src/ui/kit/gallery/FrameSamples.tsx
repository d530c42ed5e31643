/*
 * Lays out samples of the kit's frame, table and progress parts on one page, grouped under titles,
 * to be looked at and tried by hand. The data stands at module level: both tables draw the same
 * `parts` with the same `columns`, and the settings sample gets its pages from a `SettingsManager`
 * that is filled while the module loads, before anything is drawn. `FrameSamples` keeps no state,
 * so whatever changes on the page is kept by the parts themselves, and the handlers passed here do
 * nothing.
 */
import { SettingsManager } from "#ui/kit/foundation/SettingsManager.ts";
import { Alert, NonIdealState } from "#ui/kit/frame/Alert.tsx";
import { Banner } from "#ui/kit/frame/Banner.tsx";
import { Breadcrumbs } from "#ui/kit/frame/Breadcrumbs.tsx";
import { Carousel } from "#ui/kit/frame/Carousel.tsx";
import { ExpandableBlock } from "#ui/kit/frame/ExpandableBlock.tsx";
import { FilteredText } from "#ui/kit/frame/FilteredText.tsx";
import { List, ListItem } from "#ui/kit/frame/List.tsx";
import { MiddleTextTruncation } from "#ui/kit/frame/MiddleTextTruncation.tsx";
import {
  NavigationRail,
  NavigationRailItem,
  NavigationRailProvider,
  NavigationRailToggleButton,
} from "#ui/kit/frame/NavigationRail.tsx";
import { Grid, GridItem } from "#ui/kit/frame/PageLayout.tsx";
import { Panels } from "#ui/kit/frame/Panels.tsx";
import { SettingsContainer } from "#ui/kit/frame/SettingsContainer.tsx";
import { Surface } from "#ui/kit/frame/Surface.tsx";
import { Tabs } from "#ui/kit/frame/Tabs.tsx";
import { Anchor, Text, UnderlinedButton } from "#ui/kit/frame/Text.tsx";
import { TextBadge } from "#ui/kit/frame/TextBadge.tsx";
import { ExpansionToggle, TreeNodePlaceholder } from "#ui/kit/frame/TreeNodeParts.tsx";
import { WorkflowDiagram, WorkflowDiagramStep } from "#ui/kit/frame/WorkflowDiagramStep.tsx";
import { Badge } from "#ui/kit/icons/Badge.tsx";
import { SvgError } from "#ui/kit/icons/errors/Error.tsx";
import { SvgAdd, SvgItem, SvgLayers, SvgMeasure } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import {
  LoadingBar,
  LoadingIndicator,
  LoadingOverlay,
  LoadingSpinner,
  LoadingStatus,
} from "#ui/kit/progress/Loading.tsx";
import { MenuItemSkeleton } from "#ui/kit/progress/MenuItemSkeleton.tsx";
import { ProgressBar, ProgressLinear, Spinner } from "#ui/kit/progress/ProgressBar.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import type { Column } from "#ui/kit/table/Column.ts";
import { NumberRangeFilter, TextFilter } from "#ui/kit/table/filterForms.tsx";
import { between } from "#ui/kit/table/filtering.ts";
import { Table } from "#ui/kit/table/Table.tsx";
import { TablePaginator } from "#ui/kit/table/TablePaginator.tsx";
import { Sample } from "./Sample.tsx";

/**
 * A row of the sample tables. Parts can nest to any depth; the first table shows the nested ones
 * as sub-rows, while the second passes no `getSubRows` and is given the top level only.
 */
interface Part {
  readonly name: string;
  readonly storey: number;
  /**
   * Left out where there is no such measure, as for the roof, so sorting and the range filter also
   * meet a row without a value.
   */
  readonly length?: number;
  readonly parts?: readonly Part[];
}

/**
 * The names tell two ways of sorting apart: compared character by character, "Wall 2.10" comes
 * before "Wall 2.2", because "1" is less than "2"; compared by number it comes after, because 10
 * is more than 2. Two rows share storey 2 and one has storey 4, so grouping by storey gives a
 * group with more than one row. There are three rows at the top, which a page size of 2 splits
 * into a full page and one with the roof alone. Fewer rows would leave the paginator with a single
 * page.
 */
const parts: readonly Part[] = [
  { name: "Wall 2.2", storey: 2, length: 6.72, parts: [{ name: "Window 2.2.1", storey: 2, length: 1.2 }] },
  { name: "Wall 2.10", storey: 2, length: 5.6 },
  { name: "Roof", storey: 4 },
];
/**
 * Each `id` is also the name of a field of `Part`, and nothing else here ties a column to its
 * values, so a field and its `id` have to be renamed together. The array is made once, outside the
 * component, so the tables get the same columns at each render and needn't take them for new ones.
 */
const columns: readonly Column<Part>[] = [
  { id: "name", header: "Name", filterForm: (form) => <TextFilter {...form} /> },
  { id: "storey", header: "Storey", width: 110 },
  {
    id: "length",
    header: "Length",
    width: 130,
    filter: between,
    // Goes together with `between` above: the form asks for the two ends of a range, and the
    // filter has to understand that pair. Change one and the other has to follow. The name column
    // sets a form but no `filter`, and so leaves that choice to the table.
    filterForm: (form) => <NumberRangeFilter {...form} />,
  },
];
/**
 * One manager for as long as the module lives, shared by every `FrameSamples` that is drawn. The
 * pages are asked of it and the container is given it as well; with two different managers, a
 * request to close made on one would not reach a container that listens to the other.
 */
const settings = new SettingsManager();
// Runs once, at the first import. Within the component it would add the provider again at each
// render.
settings.addSettingsProvider({
  id: "gallery",
  // `FrameSamples` asks the manager for its entries while it renders, so this has to stay quick
  // and without side effects. It takes no parameters, so the two names passed there make no
  // difference to what it returns. Neither entry sets `pageWillHandleCloseRequest`, so no page
  // here holds up a change of tab.
  getSettingEntries: () => [
    { itemPriority: 1, tabId: "look", label: "Look", subLabel: "Colours and panels", page: <>Light or dark</> },
    { itemPriority: 2, tabId: "units", label: "Units", icon: <SvgMeasure />, page: <>Metric or imperial</> },
  ],
});
/**
 * Returns undefined for a part without parts, which leaves its row without sub-rows: "Wall 2.2"
 * gives one, "Roof" none. It stands outside the component to stay the same function between
 * renders.
 */
const getParts = (part: Part) => part.parts;

/** What holds other things together, and what shows that something goes on. */
export function FrameSamples() {
  // In the second table `expanded: { 0: true }` opens the first row from the start, which then
  // reads "Wall 2.2 stands on storey 2." Its `pageSize` of 2 is also in `pageSizeList`, so the
  // size in use is among those offered. The three kinds of tabs use the same values, "model" and
  // "categories", but each has its own wrapper, so a press in one doesn't switch the others. The
  // `Anchor` has no `href` and therefore shows its button form.
  return (
    <>
      <Sample title="Table">
        <Table
          aria-label="Parts"
          columns={columns}
          data={parts}
          getSubRows={getParts}
          density="condensed"
          isSelectable
          isSortable
          isResizable
          enableColumnReordering
          isGroupable
        />
      </Sample>
      <Sample title="Table with content and pages">
        <Table
          aria-label="Storeys"
          columns={columns}
          data={parts}
          density="extra-condensed"
          subComponent={({ original }) => `${original.name} stands on storey ${original.storey}.`}
          initialState={{ expanded: { 0: true } }}
          pageSize={2}
          paginatorRenderer={(props) => <TablePaginator {...props} pageSizeList={[2, 10]} />}
        />
      </Sample>
      <Sample title="Settings">
        <SettingsContainer tabs={settings.getSettingEntries("gallery", "general")} settingsManager={settings} />
      </Sample>
      <Sample title="Tabs">
        {(["default", "borderless", "pill"] as const).map((type) => (
          <Tabs.Wrapper key={type} type={type} defaultValue="model" style={{ width: "100%" }}>
            <Tabs.TabList aria-label={`Left panel, ${type}`}>
              <Tabs.Tab value="model" label="Model" />
              <Tabs.Tab value="categories" label="Categories" />
            </Tabs.TabList>
            <Tabs.Panel value="model">What is in the model</Tabs.Panel>
            <Tabs.Panel value="categories">Its categories</Tabs.Panel>
          </Tabs.Wrapper>
        ))}
      </Sample>
      <Sample title="Ways and steps">
        <Breadcrumbs>
          <Breadcrumbs.Item href="#project">Harbour crossing</Breadcrumbs.Item>
          <Breadcrumbs.Item>Control building</Breadcrumbs.Item>
        </Breadcrumbs>
        <WorkflowDiagram>
          <WorkflowDiagramStep title="Draft" />
          <WorkflowDiagramStep title="Review" description="By two people" />
          <WorkflowDiagramStep title="Done" />
        </WorkflowDiagram>
        <Panels.Wrapper initialActiveId="first" style={{ width: "100%" }}>
          <Panels.Panel id="first">
            <Panels.Header>Look</Panels.Header>
            <Panels.Trigger for="second">
              <Button styleType="borderless">Shadows</Button>
            </Panels.Trigger>
          </Panels.Panel>
          <Panels.Panel id="second">
            <Panels.Header>Shadows</Panels.Header>
            Where the sun stands
          </Panels.Panel>
        </Panels.Wrapper>
        <Carousel aria-label="What is new">
          <Carousel.Slider>
            <Carousel.Slide index={0}>Views open twice as fast.</Carousel.Slide>
            <Carousel.Slide index={1}>Tables sort by any column.</Carousel.Slide>
          </Carousel.Slider>
          <Carousel.Navigation slideCount={2} />
        </Carousel>
      </Sample>
      <Sample title="Blocks">
        <ExpandableBlock.Wrapper isExpanded>
          <ExpandableBlock.Trigger label="Dimensions" />
          <ExpandableBlock.Content>6.72 m by 3.58 m</ExpandableBlock.Content>
        </ExpandableBlock.Wrapper>
        <Banner label="Offline" message="Your changes stay on this computer." tone="attention" onDismiss={() => {}} />
        <Banner label="Tip" message="Drag a panel by its name." />
        <Alert type="negative" title="The changes can’t be sent">
          The hub doesn’t answer. They stay on this computer.
        </Alert>
        <NonIdealState
          svg={<SvgError />}
          heading="No models"
          description="This project has no models yet."
          actions={<Button>Create one</Button>}
        />
        <List aria-label="Storeys">
          <ListItem active>
            <ListItem.Icon>
              <SvgLayers />
            </ListItem.Icon>
            <ListItem.Content>Ground floor</ListItem.Content>
          </ListItem>
          <ListItem>
            <ListItem.Content>First floor</ListItem.Content>
          </ListItem>
        </List>
        <Surface elevation={2} style={{ padding: "0.5rem 0.75rem" }}>
          A surface <Badge type="new" />
        </Surface>
        <NavigationRailProvider defaultExpanded>
          <NavigationRail aria-label="Places" style={{ height: "9rem" }}>
            <NavigationRailItem icon={<SvgLayers />} label="Projects" active />
            <NavigationRailItem icon={<SvgItem />} label="Models" />
            <NavigationRailToggleButton />
          </NavigationRail>
        </NavigationRailProvider>
        <Grid style={{ width: "100%" }}>
          <GridItem columnSpan={8}>Eight columns</GridItem>
          <GridItem columnSpan={4}>Four</GridItem>
        </Grid>
      </Sample>
      <Sample title="Texts">
        <Text variant="headline">Headline</Text>
        <Text isMuted>Muted</Text>
        <Anchor onClick={() => {}}>Link</Anchor>
        <UnderlinedButton onActivate={() => {}}>Underlined button</UnderlinedButton>
        <TextBadge>Badge</TextBadge>
        <TextBadge backgroundColor="montecarlo">Category</TextBadge>
        <TextBadge backgroundColor="negative">Clash</TextBadge>
        <FilteredText value="Control building" matches={[{ start: 8, end: 13 }]} />
        <MiddleTextTruncation text="b88585c3-01e0-5bde-8245-5bd434eb1249" style={{ width: "10rem" }} />
        <ExpansionToggle isExpanded />
        <TreeNodePlaceholder level={1} />
      </Sample>
      <Sample title="Progress">
        <ProgressRadial value={40} />
        <ProgressRadial />
        <ProgressRadial status="positive" value={100} />
        <Spinner />
        <ProgressBar value={60} aria-label="Download" />
        <ProgressLinear value={35} labels={["Sending", "35%"]} />
        <LoadingIndicator size="small" loadingMessage="Starting the apps" showAfter={250} />
        <Surface style={{ padding: "1.5rem 3rem", position: "relative" }}>
          Properties
          <LoadingOverlay />
        </Surface>
        <LoadingBar percent={33.5} showPercentage />
        <LoadingStatus message="Sending the changes" percent={80} />
        <LoadingSpinner message="Opening the model" size="small" />
        <MenuItemSkeleton hasIcon hasSublabel contentWidth="8rem" style={{ width: "10rem" }} />
        <Button startIcon={<SvgAdd />}>More</Button>
      </Sample>
    </>
  );
}
