import { readdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { LogDays } from '../../common/bridgeRecords';
import { localDate } from '../../common/localTime';
import { dateOfLogFile } from '../log/logFileName';

export interface LogFile {
  name: string;
  absPath: string;
}

/** The files of all days in the log folder. */
export class LogFiles {
  constructor(private readonly folder: string) {}

  /** 1 selects today's files, 7 those of the last seven days with today. */
  async selectLogFiles(days: LogDays): Promise<LogFile[]> {
    const files = await this.list();
    if (days === 'all') return files;
    const first = dayBefore(days - 1);
    return files.filter(({ date }) => date >= first);
  }

  /** Deletes the files from before so many days. */
  async cleanupOldLogs(days = 30): Promise<void> {
    const first = dayBefore(days);
    const old = (await this.list()).filter(({ date }) => date < first);
    await Promise.allSettled(old.map(file => rm(file.absPath)));
  }

  private async list(): Promise<(LogFile & { date: string })[]> {
    const names = await readdir(this.folder).catch(() => []);
    return names.flatMap(name => {
      const date = dateOfLogFile(name);
      return date === undefined ? [] : [{ name, absPath: path.join(this.folder, name), date }];
    });
  }
}

/** Counts calendar days, as days are shorter or longer when the clocks change. Dates compare as texts. */
function dayBefore(days: number): string {
  const date = new Date();
  // Noon exists on every day.
  date.setHours(12, 0, 0, 0);
  date.setDate(date.getDate() - days);
  return localDate(date);
}
