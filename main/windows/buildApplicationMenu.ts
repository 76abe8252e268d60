import type { Config } from '../../common/config';
import type { MenuItem, Shell, ShellPage } from '../../shell/types';
import { isDevelopment } from '../log/development';
import type { SystemBrowser } from './SystemBrowser';

interface MenuActions {
  openSettings(): void;
  checkForUpdates(): void;
  activePage(): ShellPage | null;
  refresh(page: ShellPage): void;
  toggleDevTools(): void;
  zoom(change: (factor: number) => number): void;
  toggleFullScreen(): void;
}

const separator: MenuItem = { kind: 'separator' };

export function buildApplicationMenu(
  { shell, browser, config }: { shell: Shell; browser: SystemBrowser; config: Config },
  actions: MenuActions,
): void {
  const isMac = process.platform === 'darwin';
  const { name } = shell.app;

  const onActivePage = (act: (page: ShellPage) => void) => () => {
    const page = actions.activePage();
    if (page) act(page);
  };
  const action = (label: string, click: () => void, key?: string): MenuItem => ({
    kind: 'action',
    label,
    click,
    key,
  });
  const role = (role: Extract<MenuItem, { kind: 'role' }>['role'], label: string): MenuItem => ({
    kind: 'role',
    role,
    label,
  });
  const menu = (label: string, items: MenuItem[]): MenuItem => ({ kind: 'submenu', label, items });
  const settingsKey = 'CommandOrControl+,';

  const application = menu(name, [
    role('about', `关于${name}`),
    separator,
    action('检查更新...', actions.checkForUpdates),
    separator,
    action('设置...', actions.openSettings, settingsKey),
    separator,
    role('services', '服务'),
    separator,
    role('hide', `隐藏${name}`),
    role('hideOthers', '隐藏其他'),
    role('unhide', '显示全部'),
    separator,
    role('quit', `退出${name}`),
  ]);

  const edit = menu('编辑', [
    role('undo', '撤销'),
    role('redo', '重做'),
    separator,
    role('cut', '剪切'),
    role('copy', '复制'),
    role('paste', '粘贴'),
    role('selectAll', '全选'),
  ]);

  const view = menu('视图', [
    action('刷新', onActivePage(actions.refresh), 'CommandOrControl+R'),
    action(
      '强制重新加载',
      onActivePage(page => page.reload({ ignoreCache: true })),
      'CommandOrControl+Shift+R',
    ),
    ...(isDevelopment ? [action('开发者工具', actions.toggleDevTools)] : []),
    separator,
    action('实际大小', () => actions.zoom(() => 1), 'CommandOrControl+0'),
    action('放大', () => actions.zoom(factor => factor + 0.1), 'CommandOrControl+Plus'),
    action('缩小', () => actions.zoom(factor => factor - 0.1), 'CommandOrControl+-'),
    separator,
    action('全屏', actions.toggleFullScreen, 'F11'),
  ]);

  const window = menu('窗口', [
    role('minimize', '最小化'),
    role('zoom', '缩放'),
    ...(isMac
      ? [separator, role('front', '全部置于顶层')]
      : [role('close', '关闭'), separator, action('设置', actions.openSettings, settingsKey)]),
  ]);

  const help = menu('帮助', [
    action('Valdren Harbel官网', () => browser.open(config.siteAddress)),
    action('反馈问题', () => browser.open(config.supportAddress)),
    separator,
    action('检查更新...', actions.checkForUpdates),
  ]);

  shell.menus.setApplicationMenu([...(isMac ? [application] : []), edit, view, window, help]);
}
