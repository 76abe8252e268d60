/** So many in a row: a service may go on for ever with pages that hold nothing. */
const mostPassed = 10;

/**
 * Reads a list's page from this place, or the next one that holds something: the service may have left out all entries of a
 * page, and nobody scrolls an empty list.
 */
export async function passEmptyPages<Page>(
  place: string,
  read: (place: string) => Promise<Page>,
  /** Where an empty page leads to. Nothing for the last one, and for those that hold something. */
  leadOf: (page: Page) => string | undefined,
): Promise<Page> {
  let page = await read(place);
  for (let passed = 0, from = place; passed < mostPassed; passed += 1) {
    const next = leadOf(page);
    if (!next || next === from) break;
    page = await read(next);
    from = next;
  }
  return page;
}
