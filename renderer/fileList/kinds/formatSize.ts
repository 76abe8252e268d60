const units = ['B', 'KB', 'MB', 'GB', 'TB'];

/** A size in bytes as people read it: "512 B", "1.50 KB"; "-" for what isn't a size. */
export function formatSize(bytes: number | undefined, decimals = 2): string {
  if (bytes === undefined || !Number.isFinite(bytes) || bytes < 0) return '-';
  let unit = 0;
  let value = bytes;
  while (value >= 1024 && unit < units.length - 1) {
    value /= 1024;
    unit += 1;
  }
  return `${unit ? value.toFixed(decimals) : value} ${units[unit]}`;
}
