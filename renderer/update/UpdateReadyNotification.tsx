import { useState } from 'react';
import type { UpdateInfo } from '../../common/updateRecords';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { Button, EllipsisText, IconButton, KitMessage } from '../kit';
import './UpdateReadyNotification.css';
import { useAutoUpdate } from './useAutoUpdate';

/** Offers the restart into a version that is ready. */
export function UpdateReadyNotification() {
  const { status, updateInfo, quitAndInstall } = useAutoUpdate();
  const [dismissed, setDismissed] = useState<UpdateInfo | null>();
  // Whoever asks for updates later is told anew.
  if (status !== 'ready-to-install' || updateInfo === dismissed) return null;
  const install = () =>
    quitAndInstall().catch(error => KitMessage.error(messageOf(error) || translate('更新失败，请稍后重试')));
  return (
    <div className="hb-update-notification" role="alert" aria-label="update-ready">
      <p className="hb-update-notification__title">
        <strong>{translate('新版本已就绪')}</strong>
        {updateInfo && <EllipsisText text={updateInfo.version} />}
      </p>
      <p className="hb-update-notification__text">
        {translate('本次更新带来体验优化与已知问题修复，欢迎升级到最新版体验。')}
      </p>
      <Button theme="primary" block onClick={() => void install()}>
        {translate('重启完成更新')}
      </Button>
      <span className="hb-update-notification__close">
        <IconButton
          size="small"
          icon="close"
          label={translate('关闭更新提示')}
          onClick={() => setDismissed(updateInfo)}
        />
      </span>
    </div>
  );
}
