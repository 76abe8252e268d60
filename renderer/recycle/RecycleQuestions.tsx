import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';
import type { RecycleBin } from './useRecycleBin';

/** What is deleted here is lost for good, so it has to be confirmed. */
export function RecycleQuestions({ bin }: { bin: RecycleBin }) {
  const { question, dropQuestion } = bin;
  const common = { danger: true, icon: 'error-triangle', onCancel: dropQuestion } as const;
  return (
    <>
      <ConfirmDialog
        {...common}
        open={question === 'remove'}
        title={translate('永久删除')}
        content={translate('确定要永久删除这些文件(夹)吗？')}
        detail={translate('文件将被彻底删除，无法恢复')}
        onConfirm={() => void bin.remove()}
      />
      <ConfirmDialog
        {...common}
        open={question === 'clear'}
        title={translate('清空回收站')}
        content={translate('确定要清空回收站吗？')}
        detail={translate('所有文件将被彻底删除，无法恢复')}
        onConfirm={() => void bin.clearAll()}
      />
    </>
  );
}
