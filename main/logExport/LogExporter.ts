import { createWriteStream } from 'node:fs';
import { copyFile, open, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { LogCollection, LogDays, LogExport } from '../../common/bridgeRecords';
import { hostFailureTexts } from '../../common/hostFailure';
import { localFailureOf } from '../../common/localFailureOf';
import { localDate, localTime } from '../../common/localTime';
import type { Shell } from '../../shell/types';
import type { LogFiles } from './LogFiles';

/** Packs the logs for a person who wants to send them to us. */
export class LogExporter {
  constructor(
    private readonly shell: Pick<Shell, 'app' | 'dialogs' | 'desktop'>,
    private readonly logFiles: LogFiles,
  ) {}

  /** Packs the files into an archive in the temporary folder; the caller deletes it. */
  async collectLogs(days: LogDays): Promise<LogCollection> {
    const zipPath = path.join(this.shell.app.folder('temp'), `harbel-logs-${Date.now()}.zip`);
    const selected = await this.logFiles.selectLogFiles(days);
    const { ZipFile } = await import('yazl');
    const zip = new ZipFile();
    const files: string[] = [];
    for (const { name, absPath } of selected) {
      const file = await open(absPath).catch(() => undefined);
      if (!file) continue;
      // Not by its path: today's files grow meanwhile, and an entry of a promised size would fail.
      const content = file.createReadStream().on('error', error => zip.emit('error', error));
      zip.addReadStream(content, name);
      files.push(name);
    }
    zip.addBuffer(Buffer.from(this.versionNote(days, selected.length)), 'version.txt');
    zip.end();
    const archive = createWriteStream(zipPath, { flags: 'wx', mode: 0o600 });
    zip.on('error', error => archive.destroy(error));
    try {
      await pipeline(zip.outputStream, archive);
    } catch (error) {
      await rm(zipPath, { force: true });
      throw error;
    }
    const sizeBytes = await stat(zipPath).then(
      ({ size }) => size,
      () => 0,
    );
    return { zipPath, sizeBytes, fileCount: files.length, files };
  }

  /** Asks for a place and saves the archive there. */
  async exportLogs(days: LogDays): Promise<LogExport> {
    let zipPath: string | undefined;
    try {
      ({ zipPath } = await this.collectLogs(days));
      const savedPath = await this.shell.dialogs.save({
        defaultPath: proposedName(new Date()),
        filters: [{ name: 'ZIP', extensions: ['zip'] }],
      });
      if (!savedPath) return { ok: false, canceled: true };
      await copyFile(zipPath, savedPath);
      this.shell.desktop.showItemInFolder(savedPath);
      return { ok: true, savedPath };
    } catch (error) {
      const { code, message = String(error) } = Object(error) as { code?: string; message?: string };
      const failure = localFailureOf(code);
      return { ok: false, error: failure ? hostFailureTexts[failure] : message };
    } finally {
      if (zipPath) await rm(zipPath, { force: true }).catch(() => {});
    }
  }

  private versionNote(days: LogDays, fileCount: number): string {
    const { app } = this.shell;
    return [
      '=== HarbelDrive 日志导出 ===',
      `导出时间: ${new Date().toISOString()}`,
      `日志范围: ${days === 'all' ? '全量' : `近 ${days} 天`}`,
      `日志文件数: ${fileCount}`,
      `平台: ${process.platform} ${process.arch}`,
      ...app.componentVersions().map(({ name, version }) => `${name}: ${version}`),
      `App 版本: ${app.version}`,
      `userData: ${app.folder('userData')}`,
    ].join('\n');
  }
}

/** harbel-logs-<YYYYMMDD>-<HHMMSS>.zip */
function proposedName(now: Date): string {
  const date = localDate(now).replaceAll('-', '');
  const time = localTime(now).slice(0, 8).replaceAll(':', '');
  return `harbel-logs-${date}-${time}.zip`;
}
