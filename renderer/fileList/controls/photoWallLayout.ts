interface WallOptions {
  /** Of the wall, in pixels; 0 until it is measured. */
  width: number;
  totalCount: number;
  thumbSize: number;
  gap: number;
  maxVisible: number;
}

/** How many pictures fit into one row; when there are others, one place tells how many. */
export function photoWallLayout({ width, totalCount, thumbSize, gap, maxVisible }: WallOptions) {
  const fitting = Math.floor((width + gap) / (thumbSize + gap));
  const capacity = width > 0 ? Math.max(1, Math.min(maxVisible, fitting)) : maxVisible;
  const shown = totalCount > capacity ? capacity - 1 : totalCount;
  return { shown, rest: totalCount - shown };
}
