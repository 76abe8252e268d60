import { useState } from 'react';
import { channels } from '../../bridge/channels';
import type { LogDays } from '../../common/bridgeRecords';
import { messageOf } from '../foundation/errors';
import { translate, translateRuntimeText } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { Field, FormDialog, RadioGroup } from '../kit';
import { showFailure, showToast } from '../kit/message/feedbackToast';

const ranges = (): { value: LogDays; label: string }[] => [
  { value: 'all', label: translate('全量') },
  { value: 7, label: translate('近 7 天') },
  { value: 5, label: translate('近 5 天') },
  { value: 3, label: translate('近 3 天') },
  { value: 1, label: translate('近 1 天') },
];

interface LogExportDialogProps {
  days: LogDays;
  onDaysChange: (days: LogDays) => void;
  onClose: () => void;
}

export function LogExportDialog({ days, onDaysChange, onClose }: LogExportDialogProps) {
  const { ipc } = usePlatform();
  const [isBusy, setBusy] = useState(false);

  const fail = (reason: string) =>
    showFailure(translate('导出失败：{{reason}}', { reason: reason || translate('未知错误') }));
  const save = async () => {
    setBusy(true);
    try {
      const answer = await ipc.invoke(channels.log.export, days);
      if (answer.ok) showToast(translate('日志已保存到 {{path}}', { path: answer.savedPath }));
      else if (!('canceled' in answer)) return fail(translateRuntimeText(answer.error));
      onClose();
    } catch (error) {
      fail(messageOf(error));
    } finally {
      setBusy(false);
    }
  };
  return (
    <FormDialog
      title={translate('日志导出')}
      busy={isBusy}
      confirmText={isBusy ? translate('导出中...') : translate('导出日志')}
      onConfirm={() => void save()}
      onClose={onClose}
    >
      <Field isGroup label={translate('日志范围')}>
        <RadioGroup label={translate('日志范围')} options={ranges()} value={days} onChange={onDaysChange} />
      </Field>
    </FormDialog>
  );
}
