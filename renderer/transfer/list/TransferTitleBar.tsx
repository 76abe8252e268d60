import type { ReactNode } from 'react';
import { channels } from '../../../bridge/channels';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Button, Tooltip } from '../../kit';
import { quietly } from './quietly';
import './TransferTitleBar.css';

interface TransferTitleBarProps {
  /** Without it, this machine keeps no copies of edits, or another tab is shown. */
  onOpenCopies?: () => void;
  actions: ReactNode;
}

export function TransferTitleBar({ onOpenCopies, actions }: TransferTitleBarProps) {
  const { ipc } = usePlatform();
  const openSettings = () => quietly(ipc.invoke(channels.settings.openSettings, { section: 'transfer' }));
  return (
    <PageHeader
      titleSlot={
        <div className="transfer-title">
          <h1 className="transfer-title__text">{translate('任务列表')}</h1>
          <Tooltip text={translate('传输设置')}>
            <Button variant="text" icon="setting" aria-label={translate('传输设置')} onClick={openSettings}>
              {translate('传输设置')}
            </Button>
          </Tooltip>
          {onOpenCopies && (
            <Tooltip text={translate('本地编辑副本')}>
              <Button
                variant="text"
                icon="file-edit"
                aria-label={translate('本地编辑副本')}
                onClick={onOpenCopies}
              >
                {translate('本地编辑副本')}
              </Button>
            </Tooltip>
          )}
        </div>
      }
      actionsSlot={<div className="transfer-bulk">{actions}</div>}
    />
  );
}
