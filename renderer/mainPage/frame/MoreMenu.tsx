import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { channels } from '../../../bridge/channels';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { type Anchor, AppIcon, Popover } from '../../kit';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import { MenuRow } from './MenuRow';
import './MoreMenu.css';

interface MoreMenuProps {
  open: boolean;
  anchor: Anchor;
  onClose: () => void;
  /** Only for the accounts of developers. */
  onDeveloperOptions?: () => void;
}

/** What has no place of its own in the side bar. The phone's entry shows the code that leads to its application. */
export function MoreMenu({ open, anchor, onClose, onDeveloperOptions }: MoreMenuProps) {
  const { env, ipc } = usePlatform();
  const navigate = useNavigate();
  const { inBrowser } = useOpenAddress();
  const [showsCode, setShowsCode] = useState(false);
  const [hasTray, setHasTray] = useState(true);
  const site = env.get().apiBaseUrl;

  // It comes and goes with the desktop's extensions.
  useEffect(() => {
    if (open) void ipc.invoke(channels.tray.isShown).then(setHasTray);
  }, [open, ipc]);

  const close = () => {
    setShowsCode(false);
    onClose();
  };
  const choose = (run: () => unknown) => () => {
    close();
    void run();
  };
  const hideCode = () => setShowsCode(false);
  return (
    <Popover
      open={open}
      anchor={anchor}
      placement="right"
      align="end"
      label={translate('更多')}
      onClose={close}
    >
      <div className="more-menu" onPointerLeave={hideCode}>
        <MenuRow
          icon="qrcode"
          label={translate('移动端')}
          onPointerEnter={() => setShowsCode(true)}
          onFocus={() => setShowsCode(true)}
          onClick={choose(() => inBrowser(`${site}/download.html`))}
        />
        <MenuRow
          icon="star"
          label={translate('收藏夹')}
          onPointerEnter={hideCode}
          onClick={choose(() => navigate('/files/favorite'))}
        />
        <MenuRow
          icon="setting"
          label={translate('设置')}
          onPointerEnter={hideCode}
          onClick={choose(() => ipc.invoke(channels.settings.openSettings))}
        />
        {onDeveloperOptions && (
          <MenuRow
            icon="code"
            label={translate('开发者选项')}
            onPointerEnter={hideCode}
            onClick={choose(onDeveloperOptions)}
          />
        )}
        {!hasTray && (
          <MenuRow
            icon="power"
            label={translate('退出')}
            onPointerEnter={hideCode}
            onClick={choose(() => ipc.invoke(channels.app.quit))}
          />
        )}
        {showsCode && <AppCode site={site} />}
      </div>
    </Popover>
  );
}

function AppCode({ site }: { site: string }) {
  const target = encodeURIComponent(`${site}/cgi-bin/download_app`);
  return (
    <div className="app-code">
      <figure className="app-code__card">
        <div className="app-code__picture">
          <img
            src={`${site}/qrcode?level=M&size=5&data=${target}`}
            alt={translate('Harbel App 下载二维码')}
            width={128}
            height={128}
          />
          <AppIcon size={24} label={translate('Harbel App')} />
        </div>
        <figcaption>{translate('扫码下载HarbelApp')}</figcaption>
      </figure>
    </div>
  );
}
