const longestWaitMs = 50;

/** Prints lines together, since whoever reads them is waited for each time. What waits when the process ends isn't lost. */
export function printTogether(): (line: string) => void {
  let lines: string[] = [];
  const print = () => {
    if (lines.length) console.log(lines.join('\n'));
    lines = [];
  };
  process.on('exit', print);
  return line => {
    if (lines.push(line) === 1) setTimeout(print, longestWaitMs);
  };
}
