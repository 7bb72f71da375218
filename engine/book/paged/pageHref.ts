/** A page's address in its book. Saved places hold it. */
export const pageHref = (index: number) => `page-${index + 1}`;
