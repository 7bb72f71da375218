// Where the Tab key stops, in the order in which people see it.

const focusable = "a[href], button, input, textarea, select, [tabindex]:not([tabindex='-1'])";

/** A long list gives the elements of rows that have scrolled away to other rows: their order in the page says nothing. */
export function stopsIn(frame: Element): HTMLElement[] {
  const stops = [...frame.querySelectorAll<HTMLElement>(focusable)].filter(
    (stop) => !stop.hasAttribute("disabled") && stop.getClientRects().length > 0,
  );
  const rowOf = (stop: Element) => stop.closest("[data-row]");
  const topOf = (stop: Element) => rowOf(stop)?.getBoundingClientRect().top ?? 0;
  const inRows = stops.filter(rowOf).sort((a, b) => topOf(a) - topOf(b));
  return stops.map((stop) => (rowOf(stop) && inRows.shift()) || stop);
}
