/** Scrolls a list until one of its rows is in sight. After `scrollIntoView` the next Tab would go on from that row. */
export function scrollToRow(list: Element, row: Element): void {
  const [{ top, bottom }, place] = [list.getBoundingClientRect(), row.getBoundingClientRect()];
  if (place.top < top) list.scrollTop += place.top - top;
  else if (place.bottom > bottom) list.scrollTop += place.bottom - bottom;
}
