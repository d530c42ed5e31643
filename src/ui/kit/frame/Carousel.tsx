/*
 * Shows a row of slides that scrolls, and keeps the index of the current one in step with the
 * scroll position. `Carousel` owns that index and shares it through a context with the slider, the
 * slides and the navigation. The index changes in two ways: `show` scrolls to a slide and sets it
 * at once, or a slide that scrolls into view sets it itself. The flag `isManuallyUpdating` keeps
 * the second way quiet while the first is under way.
 */
import {
  type ComponentPropsWithRef,
  createContext,
  type RefObject,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
} from "react";
import { isHtmlElement } from "#ui/kit/foundation/documents.ts";
import { useIntersection } from "#ui/kit/foundation/elementHooks.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgChevronLeft, SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import "./Carousel.css";

interface CarouselState {
  readonly currentIndex: number;
  readonly setCurrentIndex: (index: number) => void;
  /** Scrolls to a slide. */
  readonly show: (index: number) => void;
  /**
   * `CarouselSlider` fills it. `show` finds a slide by its position among the direct children of
   * this element, so slides can't be wrapped, and their order has to match their `index`.
   */
  readonly slider: RefObject<HTMLDivElement | null>;
  /** Set while it scrolls on request: the slides that pass by don't become the current one. */
  readonly isManuallyUpdating: RefObject<boolean>;
}
const CarouselContext = createContext<CarouselState | undefined>(undefined);
CarouselContext.displayName = "Carousel";

const useCarousel = (): CarouselState => useSafeContext(CarouselContext);

export interface CarouselProps extends ComponentPropsWithRef<"section"> {
  readonly activeSlideIndex?: number;
  readonly onSlideChange?: (index: number) => void;
}

/** Slides of which one is in view. */
export function Carousel({ activeSlideIndex, onSlideChange, className, children, ...attributes }: CarouselProps) {
  const [currentIndex, setCurrentIndex] = useControlledState(0, activeSlideIndex, onSlideChange);
  const slider = useRef<HTMLDivElement>(null);
  // A ref and not a state, since the slides read it at the moment they come into view, and a
  // change needs no new drawing.
  const isManuallyUpdating = useRef(false);
  const show = useCallback(
    (index: number) => {
      const { current } = slider;
      const slide = current?.children[index];
      // An index outside the slides ends here, before the flag or the current index changes. The
      // navigation relies on this at both ends.
      if (!current || !isHtmlElement(slide)) return;
      // Set before the scrolling starts, or the first slides to pass could already report
      // themselves.
      isManuallyUpdating.current = true;
      const done = () => {
        isManuallyUpdating.current = false;
      };
      current.addEventListener("scrollend", done, { once: true });
      // Where there is nothing to scroll, no event comes.
      setTimeout(done, 1000);
      // Takes the slider's own offset away, as both are measured from the same ancestor unless the
      // slider is positioned. With the slider at 40 and the slide at 640, it scrolls to 600.
      current.scrollTo({ left: slide.offsetLeft - current.offsetLeft, behavior: "smooth" });
      setCurrentIndex(index);
    },
    [setCurrentIndex],
  );
  // The last index from the owner that was scrolled to. It starts at 0, where an unscrolled slider
  // stands, so an initial `activeSlideIndex` of 0 causes no scrolling and one of 2 does. It also
  // prevents a repeat when the effect runs again merely because `show` is a new function.
  const shownIndex = useRef(0);
  useEffect(() => {
    if (activeSlideIndex === undefined || activeSlideIndex === shownIndex.current) return;
    shownIndex.current = activeSlideIndex;
    show(activeSlideIndex);
  }, [activeSlideIndex, show]);
  // `slider` and `isManuallyUpdating` are refs that stay the same object, so they aren't listed as
  // dependencies.
  const state = useMemo(
    () => ({ currentIndex, setCurrentIndex, show, slider, isManuallyUpdating }),
    [currentIndex, setCurrentIndex, show],
  );
  return (
    <CarouselContext value={state}>
      {/* biome-ignore lint/a11y/useSemanticElements: nothing is filled in here */}
      <section
        role="group"
        {...attributes}
        aria-roledescription="carousel"
        className={joinClasses("dxu-carousel", className)}
      >
        {children}
      </section>
    </CarouselContext>
  );
}

export function CarouselSlider({ className, ref, ...attributes }: ComponentPropsWithRef<"div">) {
  const { slider } = useCarousel();
  return (
    <div
      aria-live="polite"
      {...attributes}
      ref={useRefs(slider, ref)}
      className={joinClasses("dxu-carousel-slider", className)}
    />
  );
}

export interface CarouselSlideProps extends ComponentPropsWithRef<"div"> {
  readonly index: number;
}

export function CarouselSlide({ index, className, ref, onKeyDown, ...attributes }: CarouselSlideProps) {
  // Reads the context directly, so that one error covers both a missing `Carousel` and a missing
  // `index`.
  const carousel = useContext(CarouselContext);
  if (!carousel || index === undefined) throw new Error("CarouselSlide must be used within Carousel");
  const { currentIndex, setCurrentIndex, isManuallyUpdating } = carousel;
  // On the way from slide 0 to slide 3, slides 1 and 2 come into view too. The flag stops them
  // from becoming current.
  const becomeCurrent = useCallback(() => {
    if (!isManuallyUpdating.current) setCurrentIndex(index);
  }, [isManuallyUpdating, setCurrentIndex, index]);
  // The threshold of 0.5 stands for half of the slide being in view.
  const observe = useIntersection<HTMLDivElement>(becomeCurrent, { threshold: 0.5 }, false);
  const isCurrent = index === currentIndex;
  // Slides other than the current one are inert, so their controls can't be focused or clicked.
  // The role stands after the attributes and can't be replaced, while the label, "1" for index 0,
  // can.
  return (
    <div
      aria-label={`${index + 1}`}
      {...attributes}
      ref={useRefs(observe, ref)}
      role="tabpanel"
      aria-roledescription="slide"
      tabIndex={isCurrent ? 0 : undefined}
      inert={!isCurrent}
      className={joinClasses("dxu-carousel-slider-item", className)}
      onKeyDown={(event) => {
        if (event.key === "ArrowLeft" || event.key === "ArrowRight") event.preventDefault();
        onKeyDown?.(event);
      }}
    />
  );
}

export interface CarouselNavigationProps extends ComponentPropsWithRef<"div"> {
  /**
   * Not counted from the slides, so the owner has to keep it equal to their number.
   */
  readonly slideCount: number;
}

/** Goes back and forth, and tells how far one is. At an end the button keeps the focus, and does nothing. */
export function CarouselNavigation({ slideCount, className, ...attributes }: CarouselNavigationProps) {
  // The buttons use `aria-disabled`, as `disabled` would take the focus away. A click at an end
  // still calls `show`, with -1 or, for three slides, with 3, and no slide is found there.
  const { currentIndex, show } = useCarousel();
  const { translate } = useTranslation();
  return (
    <div {...attributes} className={joinClasses("dxu-carousel-navigation", className)}>
      <IconButton
        styleType="borderless"
        label={translate("general.previous")}
        aria-disabled={currentIndex === 0 || undefined}
        onClick={() => show(currentIndex - 1)}
      >
        <SvgChevronLeft />
      </IconButton>
      <span>
        {currentIndex + 1} / {slideCount}
      </span>
      <IconButton
        styleType="borderless"
        label={translate("general.next")}
        aria-disabled={currentIndex >= slideCount - 1 || undefined}
        onClick={() => show(currentIndex + 1)}
      >
        <SvgChevronRight />
      </IconButton>
    </div>
  );
}

Carousel.Slider = CarouselSlider;
Carousel.Slide = CarouselSlide;
Carousel.Navigation = CarouselNavigation;
