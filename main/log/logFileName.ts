export function logFileName(stream: string, date: string): string {
  return `harbel-${stream}-${date}.log`;
}

/** The date in a log file's name (YYYY-MM-DD); nothing for any other file. */
export function dateOfLogFile(name: string): string | undefined {
  return /^harbel-[a-z]+-(\d{4}-\d{2}-\d{2})\.log$/.exec(name)?.[1];
}
