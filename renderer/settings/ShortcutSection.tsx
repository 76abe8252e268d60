import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';

interface Shortcut {
  action: string;
  mac: string;
  /** Everywhere else. */
  keys: string;
}

const groups = (): { title: string; shortcuts: Shortcut[] }[] => [
  {
    title: translate('通用'),
    shortcuts: [
      { action: translate('刷新列表'), mac: '⌘ + R', keys: 'F5 / Ctrl + R' },
      { action: translate('打开设置'), mac: '⌘ + ,', keys: 'Ctrl + ,' },
    ],
  },
  {
    title: translate('文件操作'),
    shortcuts: [
      { action: translate('下载所选'), mac: '⌘ + D', keys: 'Ctrl + D' },
      { action: translate('重命名'), mac: 'F2', keys: 'F2' },
      { action: translate('删除所选'), mac: '⌘ + ⌫', keys: 'Delete' },
      { action: translate('全选'), mac: '⌘ + A', keys: 'Ctrl + A' },
      { action: translate('复制'), mac: '⌘ + C', keys: 'Ctrl + C' },
      { action: translate('粘贴'), mac: '⌘ + V', keys: 'Ctrl + V' },
    ],
  },
  {
    title: translate('预览'),
    shortcuts: [
      { action: translate('打开预览'), mac: 'Enter', keys: 'Enter' },
      { action: translate('上一个 / 下一个'), mac: '← / →', keys: '← / →' },
      { action: translate('退出预览'), mac: 'Esc', keys: 'Esc' },
    ],
  },
];

export function ShortcutSection() {
  const isMac = usePlatform().os.platform === 'mac';
  return groups().map(({ title, shortcuts }) => (
    <section key={title} className="settings-shortcuts">
      <h2>{title}</h2>
      <dl>
        {shortcuts.map(({ action, mac, keys }) => (
          <div key={action}>
            <dt>{action}</dt>
            <dd>
              <kbd>{isMac ? mac : keys}</kbd>
            </dd>
          </div>
        ))}
      </dl>
    </section>
  ));
}
