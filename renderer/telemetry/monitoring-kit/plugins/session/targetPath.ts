const longestPart = 64;
const longestPath = 1024;

const usable = (name: string): string | undefined => {
  const trimmed = name.trim();
  return trimmed && trimmed.length <= longestPart ? CSS.escape(trimmed) : undefined;
};

/** Which element it was, from the outermost that is named down to itself. */
export function targetPath(
  target: Element,
  { includeId = true, includeClassName = true, maxDepth = 10 }: Record<string, unknown>,
): string {
  const depth = Math.min(20, Math.max(1, Number(maxDepth) || 10));
  const parts: string[] = [];
  let at: Element | null = target;
  for (; at && parts.length < depth; at = at.parentElement)
    parts.unshift(partOf(at, includeId, includeClassName));
  const path = `${at && at.nodeName !== 'HTML' ? '... > ' : ''}${parts.join(' > ')}`;
  return path.length > longestPath ? `${path.slice(0, longestPath - 3)}...` : path;
}

function partOf(element: Element, includeId: unknown, includeClassName: unknown): string {
  const id = usable(element.id);
  const classes = includeClassName
    ? [...element.classList].flatMap(name => usable(name) ?? []).slice(0, 3)
    : [];
  const siblings = [...(element.parentElement?.children ?? [])].filter(
    ({ nodeName }) => nodeName === element.nodeName,
  );
  const position = !id && siblings.length > 1 ? `:nth-of-type(${siblings.indexOf(element) + 1})` : '';
  return [
    element.nodeName.toLowerCase(),
    ...(id && includeId ? [`#${id}`] : []),
    ...classes.map(name => `.${name}`),
    position,
  ].join('');
}
