import { type ReactNode, useRef, useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import {
  Button,
  ConfirmDialog,
  Drawer,
  EmptyState,
  Input,
  KitDialog,
  KitMessage,
  Menu,
  type MenuItem,
  ModalDialog,
  Popover,
  ShortcutPicture,
} from '../kit';
import { showProgressToast } from '../kit/message/feedbackToast';
import { LanguageSelect } from './Fields';
import { Group } from './Group';
import { PickerSample } from './PickerSample';
import { longLabel, longName, sample } from './sample';

export const Overlays = () => (
  <>
    <Group title={sample('消息', 'Messages')}>
      <Messages />
    </Group>
    <Group title={sample('对话框', 'Dialogs')}>
      <div className="gallery__row">
        <Confirmations />
        <LongDialog />
        <ListDialog />
        <PickerSample />
        <Guide />
        <SideDrawer />
        <Button
          id="code"
          onClick={() => {
            const dialog = KitDialog.confirm({
              header: translate('下载'),
              body: sample(
                '当前账号不一致，是否切换账号？',
                'Another account asked for this. Switch accounts?',
              ),
              onConfirm: () => dialog.destroy(),
            });
          }}
        >
          {sample('由代码打开', 'Opened from Code')}
        </Button>
      </div>
    </Group>
    <Group title={sample('菜单与面板', 'Menus and panels')}>
      <div className="gallery__row">
        <CornerMenus />
        <ButtonMenu />
        <Suggestions />
      </div>
    </Group>
  </>
);

const placements = [
  'top-left',
  'top',
  'top-right',
  'left',
  'center',
  'right',
  'bottom-left',
  'bottom',
  'bottom-right',
] as const;

const Messages = () => (
  <>
    <div className="gallery__row">
      <Button
        id="messages"
        onClick={() => {
          KitMessage.info(sample('开始下载 官网素材包.zip', 'Downloading Website assets.zip'));
          KitMessage.success(sample('已删除 3 项', '3 item(s) deleted'));
          KitMessage.warning(
            sample('当前网络较慢，传输可能变慢', 'The network is slow. Transfers may take longer'),
          );
          KitMessage.error(sample('名称不能包含 / 等字符', 'A name can’t contain characters such as /'));
        }}
      >
        {sample('全部主题', 'All Themes')}
      </Button>
      <Button id="sticky" onClick={() => KitMessage.show({ content: longName, closeBtn: true, duration: 0 })}>
        {sample('一直显示', 'Stays until Closed')}
      </Button>
      <Button
        id="progress"
        onClick={() => {
          showProgressToast(sample('正在删除', 'Deleting'), 40);
          setTimeout(() => showProgressToast(sample('正在删除', 'Deleting'), 100), 600);
        }}
      >
        {sample('进度', 'Progress')}
      </Button>
      <Button variant="text" onClick={() => KitMessage.closeAll()}>
        {sample('全部关闭', 'Close All')}
      </Button>
    </div>
    <div className="gallery__row">
      {placements.map(placement => (
        <Button
          key={placement}
          size="small"
          onClick={() => KitMessage.show({ content: placement, placement })}
        >
          {placement}
        </Button>
      ))}
    </div>
  </>
);

/** A button, and what it opens. */
function Opener({
  id,
  label,
  children,
}: {
  id: string;
  label: string;
  children: (open: boolean, close: () => void) => ReactNode;
}) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button id={id} onClick={() => setOpen(true)}>
        {label}
      </Button>
      {children(open, () => setOpen(false))}
    </>
  );
}

const Confirmations = () => (
  <>
    <Opener id="confirm" label={sample('确认', 'Confirmation')}>
      {(open, close) => (
        <ConfirmDialog
          open={open}
          title={translate('删除文件')}
          icon="info-circle"
          content={translate('确定删除这 {{itemsCount}} 项吗？', { itemsCount: 3 })}
          detail={translate('删除后可在回收站保留{{days}}天', { days: 7 })}
          onConfirm={close}
          onCancel={close}
        />
      )}
    </Opener>
    <Opener id="danger" label={sample('危险操作', 'Dangerous Step')}>
      {(open, close) => (
        <ConfirmDialog
          open={open}
          danger
          title={translate('永久删除')}
          icon="error-triangle"
          content={translate('确定要永久删除这些文件(夹)吗？')}
          detail={translate('文件将被彻底删除，无法恢复')}
          onConfirm={close}
          onCancel={close}
        />
      )}
    </Opener>
  </>
);

const LongDialog = () => (
  <Opener id="long" label={sample('很长的对话框', 'Long Dialog')}>
    {(open, close) => (
      <ModalDialog
        open={open}
        title={longLabel}
        width={480}
        onClose={close}
        footer={
          <Button theme="primary" onClick={close}>
            {translate('知道了')}
          </Button>
        }
      >
        {Array.from({ length: 40 }, (_, line) => (
          <p key={`${line}`}>{sample('你的文件，随时随地。', 'Your files, wherever you are.')}</p>
        ))}
      </ModalDialog>
    )}
  </Opener>
);

function ListDialog() {
  const [language, setLanguage] = useState('zh-CN');
  return (
    <Opener id="list" label={sample('含列表的对话框', 'Dialog with a List')}>
      {(open, close) => (
        <ModalDialog open={open} title={translate('语言设置')} onClose={close}>
          <div className="gallery__column">
            <Input value={longName} aria-label={translate('名称')} readOnly />
            <LanguageSelect value={language} onChange={setLanguage} />
          </div>
        </ModalDialog>
      )}
    </Opener>
  );
}

const Guide = () => (
  <Opener id="guide" label={sample('无标题对话框', 'Dialog without a Title')}>
    {(open, close) => (
      <ModalDialog open={open} label={sample('开启保险箱', 'Open the Safe Box')} onClose={close}>
        <EmptyState
          picture={<ShortcutPicture place="safe" size={64} />}
          title={sample('保险箱为会员专享', 'The Safe Box is for members')}
          hint={sample('开通后可加密保存私密文件', 'Members keep private files encrypted')}
          action={<Button theme="lamp">{sample('开通超级会员', 'Get SVIP')}</Button>}
        />
      </ModalDialog>
    )}
  </Opener>
);

const SideDrawer = () => (
  <Opener id="drawer" label={sample('抽屉', 'Drawer')}>
    {(open, close) => (
      <Drawer open={open} label={sample('笔记预览', 'Note Preview')} onClose={close}>
        <div className="gallery__drawer">
          <Button variant="text" icon="chevron-right" onClick={close}>
            {sample('收起', 'Collapse')}
          </Button>
          <h2>{sample('周会纪要：海外仓上线排期', 'Weekly notes: warehouse launch')}</h2>
          <p>{sample('你的文件，随时随地。', 'Your files, wherever you are.')}</p>
        </div>
      </Drawer>
    )}
  </Opener>
);

export const fileMenu = (): MenuItem[] => [
  { key: 'open', label: translate('打开'), icon: 'folder-open', disabled: true, title: longLabel },
  { key: 'turbo', label: translate('极速下载'), icon: 'turbo' },
  { key: 'share', label: translate('分享'), icon: 'share' },
  { key: 'line1', type: 'separator' },
  { key: 'copy', label: translate('复制'), icon: 'copy', extra: 'Ctrl+C' },
  { key: 'cut', label: translate('剪切'), icon: 'cut', extra: 'Ctrl+X' },
  { key: 'paste', label: translate('粘贴'), icon: 'clipboard', extra: 'Ctrl+V', disabled: true },
  { key: 'line2', type: 'separator' },
  { key: 'star', label: translate('收藏'), icon: 'star' },
  {
    key: 'move',
    label: translate('移动到'),
    icon: 'folder-move',
    children: [
      { key: 'group', label: translate('添加到共享组'), icon: 'usergroup' },
      { key: 'safe', label: translate('移入保险箱'), icon: 'lock' },
      { key: 'long', label: longName },
    ],
  },
  { key: 'rename', label: translate('重命名'), icon: 'edit', extra: 'F2' },
  { key: 'delete', label: translate('删除'), icon: 'delete', extra: 'Delete', danger: true },
  { key: 'line3', type: 'separator' },
  { key: 'details', label: translate('详细信息'), icon: 'info-circle' },
];

const corners = {
  'top-left': [0, 0],
  'top-right': [1, 0],
  'bottom-left': [0, 1],
  'bottom-right': [1, 1],
};

const CornerMenus = () =>
  Object.entries(corners).map(([corner, [x = 0, y = 0]]) => (
    <Opener key={corner} id={`menu-${corner}`} label={`${translate('打开')} ${corner}`}>
      {(open, close) => (
        <Menu
          open={open}
          position={{ x: x * innerWidth, y: y * innerHeight }}
          items={fileMenu()}
          onClose={close}
        />
      )}
    </Opener>
  ));

function ButtonMenu() {
  const [open, setOpen] = useState(false);
  const [order, setOrder] = useState('name');
  const button = useRef<HTMLButtonElement>(null);
  const orders = { name: translate('名称'), time: translate('修改时间'), size: translate('大小') };
  return (
    <>
      <Button id="sort" ref={button} icon="sort" menuOpen={open} onClick={() => setOpen(!open)}>
        {translate('排序')}
      </Button>
      <Menu
        open={open}
        anchor={button}
        label={translate('排序')}
        items={Object.entries(orders).map(([key, label]) => ({
          key,
          label,
          checked: key === order,
          onClick: () => setOrder(key),
        }))}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

function Suggestions() {
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  return (
    <>
      <Input
        ref={field}
        value={text}
        onChange={setText}
        placeholder={sample('输入以打开面板', 'Type to open a panel')}
      />
      <Popover
        open={Boolean(text)}
        anchor={field}
        keepFocus
        label={translate('名称')}
        onClose={() => setText('')}
      >
        {sample('焦点留在输入框中', 'The focus stays in the field')}
      </Popover>
    </>
  );
}
