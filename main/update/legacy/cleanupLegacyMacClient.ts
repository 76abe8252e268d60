import { existsSync, rmSync } from 'node:fs';
import path from 'node:path';
import { isOlderVersion } from '../../../common/version/installationVersion';
import { createMainLogger } from '../../log/logger';
import { writeFileWhole } from '../../storage/writeFileWhole';
import type { LegacyMachine } from './LegacyMachine';

const log = createMainLogger('legacyCleanup');

const bundleId = 'com.valdren.mac.harbel';
const keychainItem = { service: 'com.valdren.mac.harbel.service', account: 'mac.harbel.credential' };
const defaultsKeys = ['kLastLoginAccount', 'kHistoryLoginedAccounts', '__HBProxyConfigKey__'];
const patienceMs = 3000;

/** Gets the path as an argument, so that nothing in it is read as a script. */
const trashScript = [
  'on run argv',
  'tell application "Finder" to delete (POSIX file (item 1 of argv) as alias)',
  'end run',
].flatMap(line => ['-e', line]);

/** Removes the earlier client from a Mac, once. Start-up waits for it. */
export function cleanupLegacyMacClient(machine: LegacyMachine): void {
  if (machine.platform !== 'darwin') return;
  const flag = path.join(machine.userData, 'migration/legacy-cleaned.flag');
  if (existsSync(flag)) {
    log.info('已执行过清理，跳过');
    return;
  }
  log.info('开始清理旧版 macOS 客户端残留');
  try {
    stopLegacyProcesses(machine);
    removeLegacyApps(machine);
    removeLegacyDataFolder(machine);
    deleteLegacyKeychainItem(machine);
    deleteLegacyDefaults(machine);
    writeFileWhole(flag, new Date().toISOString());
    log.info('旧版残留清理完成');
    machine.report('legacy_cleanup_done');
  } catch (error) {
    log.error('旧版残留清理失败（下次启动重试）:', error);
    machine.report('legacy_cleanup_failed', { error: String(error).slice(0, 200) });
  }
}

function stopLegacyProcesses(machine: LegacyMachine): void {
  const { signal } = machine;
  const pids = legacyProcesses(machine);
  if (!pids.length) {
    log.info('未检测到旧版进程');
    machine.report('legacy_process_not_found');
    return;
  }
  log.info(`检测到旧版进程: ${pids.join(', ')}`);
  const isGone = (pid: number, kind: NodeJS.Signals | 0) => {
    try {
      signal(pid, kind);
      return false;
    } catch {
      return true;
    }
  };
  for (const pid of pids) isGone(pid, 'SIGTERM');
  machine.sleep(patienceMs);
  for (const pid of pids) {
    if (isGone(pid, 0)) continue;
    log.warn(`进程 ${pid} 仍在运行，强杀`);
    isGone(pid, 'SIGKILL');
  }
  log.info('旧版进程已停止');
  machine.report('legacy_process_killed', { count: String(pids.length) });
}

/** Without this client and the processes that it has started: it has the same bundle identifier. */
function legacyProcesses({ run }: LegacyMachine): number[] {
  try {
    const found = run('pgrep', ['-f', bundleId]).split('\n').filter(Boolean).map(Number);
    const rows = run('ps', ['-axo', 'pid=,ppid=']).split('\n');
    const parents = new Map(rows.map(row => row.trim().split(/\s+/).map(Number) as [number, number]));
    const isOwn = (pid: number | undefined): boolean =>
      pid === process.pid || (Boolean(pid) && parents.get(pid!) !== pid && isOwn(parents.get(pid!)));
    return found.filter(pid => !isOwn(pid));
  } catch {
    return [];
  }
}

function removeLegacyApps(machine: LegacyMachine): void {
  const { run, application, version, report } = machine;
  const ownBundle = application.split('/Contents/')[0];
  let found: string[];
  try {
    found = run('mdfind', [`kMDItemCFBundleIdentifier == '${bundleId}'`])
      .split('\n')
      .filter(Boolean);
  } catch (error) {
    log.warn('mdfind 查找旧版 app 失败:', error);
    report('legacy_app_not_found');
    return;
  }
  const apps = found.filter(
    app =>
      app.endsWith('.app') &&
      app !== ownBundle &&
      app.startsWith('/Applications/') &&
      // One of the same version could be a copy of this client.
      isOlderVersion(versionOf(app, machine), version),
  );
  if (!apps.length) {
    log.info(`未检测到旧版 app${found.length ? '（仅当前 app 或非 /Applications 路径）' : ''}`);
    report('legacy_app_not_found');
    return;
  }
  log.info(`检测到旧版 app: ${apps.join(', ')}`);
  for (const app of apps) remove(app, '旧版 app', machine);
  report('legacy_app_removed', { count: String(apps.length) });
}

function versionOf(app: string, { run }: LegacyMachine): string {
  try {
    return run('defaults', ['read', `${app}/Contents/Info`, 'CFBundleShortVersionString']).trim();
  } catch {
    return '';
  }
}

function removeLegacyDataFolder(machine: LegacyMachine): void {
  const folder = path.join(machine.appData, 'Harbel');
  if (!existsSync(folder)) {
    log.info('旧版数据目录不存在，跳过');
  } else if (isWithin(folder, machine.userData) || isWithin(machine.userData, folder)) {
    log.info('旧版数据目录正在使用，跳过');
  } else {
    remove(folder, '旧版数据目录', machine);
  }
}

const isWithin = (inner: string, outer: string) =>
  !path.relative(outer, inner).startsWith('..') && !path.isAbsolute(path.relative(outer, inner));

/** Into the trash, from where it can come back; else for good. */
function remove(target: string, name: string, { run }: LegacyMachine): void {
  try {
    run('osascript', [...trashScript, target]);
    log.info(`${name}已移到废纸篓: ${target}`);
  } catch (error) {
    log.warn(`移到废纸篓失败，尝试直接删除: ${target}`, error);
    try {
      rmSync(target, { recursive: true, force: true });
      log.info(`${name}已直接删除: ${target}`);
    } catch (worse) {
      log.error(`删除${name}失败: ${target}`, worse);
    }
  }
}

function deleteLegacyKeychainItem({ run }: LegacyMachine): void {
  const { service, account } = keychainItem;
  try {
    run('security', ['delete-generic-password', '-s', service, '-a', account]);
    log.info('旧版 Keychain 凭证已删除');
  } catch {
    log.info('旧版 Keychain 凭证不存在或已删除');
  }
}

function deleteLegacyDefaults({ run }: LegacyMachine): void {
  for (const key of defaultsKeys) {
    try {
      run('defaults', ['delete', bundleId, key]);
      log.info('NSUserDefaults 键已删除:', key);
    } catch {
      log.info('NSUserDefaults 键不存在:', key);
    }
  }
}
