import { existsSync } from 'node:fs';
import path from 'node:path';
import { createMainLogger } from '../../log/logger';
import { writeFileWhole } from '../../storage/writeFileWhole';
import type { LegacyMachine } from './LegacyMachine';

const log = createMainLogger('legacyCheck');

const registryKey = 'HKLM\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\HarbelDisk';

/** Looks once for the earlier client on Windows, and offers to remove it where that is allowed. */
export async function checkLegacyWindowsClient(machine: LegacyMachine): Promise<void> {
  if (machine.platform !== 'win32') return;
  const flag = path.join(machine.userData, 'migration/legacy-checked.flag');
  if (existsSync(flag)) return;
  writeFileWhole(flag, new Date().toISOString());

  const location = readLegacyRegistryValue('InstallLocation', machine);
  if (!location) {
    log.info('未检测到旧版Harbel');
    machine.report('legacy_not_found');
    return;
  }
  log.info('检测到旧版Harbel，安装路径:', location);
  machine.report('legacy_detected', { install_location: location.slice(0, 100) });
  if (!(await fetchLegacyPromptSwitch(machine))) {
    log.info('灰度未开启，跳过弹窗提示');
    return;
  }
  const pressed = await machine.ask({
    type: 'info',
    title: '检测到旧版Harbel',
    message: '检测到旧版Valdren Harbel仍在系统中',
    detail:
      '旧版Harbel可能与新版产生冲突，建议卸载旧版。\n点击"帮我卸载"将自动卸载旧版，点击"稍后"可继续使用新版。',
    buttons: ['帮我卸载', '稍后'],
    defaultButton: 0,
    cancelButton: 1,
  });
  if (pressed === 0) {
    runLegacyUninstaller(location, machine);
  } else {
    log.info('用户选择稍后卸载旧版');
    machine.report('legacy_uninstall_skipped');
  }
}

function readLegacyRegistryValue(name: string, { run }: LegacyMachine): string {
  try {
    const output = run('reg', ['query', registryKey, '/v', name, '/reg:32']);
    return /\bREG_\w+\s+(.*)/.exec(output)?.[1]?.trim() ?? '';
  } catch {
    return '';
  }
}

async function fetchLegacyPromptSwitch({ isPromptOn }: LegacyMachine): Promise<boolean> {
  try {
    return await isPromptOn();
  } catch (error) {
    log.warn('灰度配置拉取失败，默认不弹窗:', error);
    return false;
  }
}

/** From the command that the earlier client has left, with or without quotes. */
export function uninstallerOf(command: string, location: string): string {
  if (!command) return `${location}\\harbelUninst.exe`;
  return /^"([^"]*)"/.exec(command)?.[1] ?? command.split(' ')[0]!;
}

function runLegacyUninstaller(location: string, machine: LegacyMachine): void {
  const program = uninstallerOf(readLegacyRegistryValue('UninstallString', machine), location);
  if (!existsSync(program)) {
    log.error('旧版卸载器不存在:', program);
    machine.report('legacy_uninstall_failed', { error: 'uninstaller not found' });
    return;
  }
  log.info(`执行旧版卸载: ${program} /S`);
  machine.report('legacy_uninstall_triggered');
  machine.start(program, ['/S']).then(
    () => log.info('旧版卸载已触发'),
    error => {
      log.error('旧版卸载执行失败:', error);
      machine.report('legacy_uninstall_failed', { error: String(error).slice(0, 200) });
    },
  );
}
