/** Enough of a name for its owner to know it again. */
export function maskFileName(name: string): string {
  const dot = name.lastIndexOf('.');
  const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  if (base.length <= 2) return `*${extension}`;
  const shown = base.length <= 4 ? 1 : 2;
  return `${base.slice(0, shown)}***${base.slice(-shown)}${extension}`;
}
