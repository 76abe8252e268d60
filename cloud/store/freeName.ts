/** "a.txt", else "a(1).txt" and so on. */
export function freeName(name: string, isDir: boolean, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let number = 1; isTaken(free); number++) free = numberedName(name, isDir, number);
  return free;
}

export function numberedName(name: string, isDir: boolean, number: number): string {
  const dot = isDir ? -1 : name.lastIndexOf('.');
  const [stem, ending] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  return `${stem}(${number})${ending}`;
}
