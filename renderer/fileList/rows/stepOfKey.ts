interface ListSize {
  container: HTMLElement | null;
  rowHeight: number;
  columns?: number;
}

/** By how many rows or cards a key moves. */
export function stepOfKey(key: string, { container, rowHeight, columns = 1 }: ListSize): number | undefined {
  const rowsInView = Math.floor((container?.clientHeight ?? 0) / rowHeight);
  const page = columns * Math.max(rowsInView - 1, 1);
  const steps: Partial<Record<string, number>> = {
    ArrowUp: -columns,
    ArrowDown: columns,
    ArrowLeft: columns > 1 ? -1 : undefined,
    ArrowRight: columns > 1 ? 1 : undefined,
    PageUp: -page,
    PageDown: page,
    Home: -Infinity,
    End: Infinity,
  };
  return steps[key];
}
