/** On the two middle lines and the two diagonals of the window, from this corner on. */
export function samplePoints(perLine: number, from: { x: number; y: number }): [x: number, y: number][] {
  const [width, height] = [innerWidth - from.x, innerHeight - from.y];
  if (width <= 0 || height <= 0) return [];
  const [centreX, centreY] = [from.x + width / 2, from.y + height / 2];
  return Array.from({ length: perLine }, (_, index) => index + 1).flatMap(step => {
    const x = from.x + (width * step) / (perLine + 1);
    const y = from.y + (height * step) / (perLine + 1);
    const points: [number, number][] = [
      [x, centreY],
      [centreX, y],
      [x, y],
      [x, innerHeight - y],
    ];
    // All four lines meet in the middle.
    return step === (perLine + 1) / 2 ? points.slice(0, 1) : points;
  });
}

/** All elements there, the topmost first, and those inside of components. */
export function elementsAt(x: number, y: number): Element[] {
  let found = document.elementsFromPoint(x, y);
  for (;;) {
    const inner = found[0]?.shadowRoot?.elementsFromPoint(x, y);
    if (!inner || inner.length <= found.length) return found;
    found = inner;
  }
}

/** Where the element is in the page. */
export function cssPath(element: Element): string {
  const steps: string[] = [];
  for (let at: Element | null = element; at && at.nodeName !== 'HTML'; at = at.parentElement) {
    if (/^[A-Za-z_][\w-]*$/.test(at.id)) {
      steps.unshift(`#${at.id}`);
      break;
    }
    const { nodeName } = at;
    const position = [...(at.parentElement?.children ?? [])]
      .filter(each => each.nodeName === nodeName)
      .indexOf(at);
    steps.unshift(nodeName.toLowerCase() + (position > 0 ? `:nth-of-type(${position + 1})` : ''));
  }
  return steps.join(' > ') || 'html';
}
