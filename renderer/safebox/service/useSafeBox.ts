import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { translate } from '../../foundation/i18n/i18n';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import { showFeedbackToast } from '../../kit/message/feedbackToast';
import type { NamedItem, SafeBoxPlace } from '../api/SafeBoxApi';
import type { OnProgress } from './SafeBoxChanges';
import { type SafeBoxService, safeBoxServiceToken } from './SafeBoxService';

/** Operations on more items than this show their progress. */
const progressFrom = 10;

const showing =
  (textOf: (progress: { done: number; total: number }) => string): OnProgress =>
  (done, total) => {
    if (total > progressFrom) showFeedbackToast(textOf({ done, total }));
  };

const showMoved = showing(progress => translate('已移动 {{done}}/{{total}} 项', progress));
const showDeleted = showing(progress => translate('已删除 {{done}}/{{total}} 项', progress));

const withProgress = ({ changes }: SafeBoxService) => ({
  moveWithin: (items: readonly NamedItem[], to: SafeBoxPlace) => changes.moveWithin(items, to, showMoved),
  remove: (items: readonly NamedItem[]) => changes.remove(items, showDeleted),
});

/** What screens can do with the safe box. Each action is {state, run, runOrThrow}. */
export function useSafeBox() {
  const service = useService(safeBoxServiceToken);
  const { status, passwords, folder, files, changes } = service;
  const shown = useMemo(() => withProgress(service), [service]);
  return {
    checkStatus: useAsyncAction(status.check, { trackState: false }),
    setUp: useAsyncAction(service.setUp),
    unlock: useAsyncAction(service.unlock),
    /** Works without a network, too. */
    lock: useAsyncAction(service.lock, { skipNetworkCheck: true }),

    loadDir: useAsyncAction(folder.load),
    loadMore: useAsyncAction(folder.loadMore),
    listSubDirs: useAsyncAction(folder.listSubDirs),
    createDir: useAsyncAction(changes.createDir),

    getLink: useAsyncAction(files.getLink),
    /** In an application of this machine, which gets a copy that lives as long as the box is open. */
    openFile: useAsyncAction(files.open),

    moveIn: useAsyncAction(changes.moveIn),
    moveOut: useAsyncAction(changes.moveOut),
    moveWithin: useAsyncAction(shown.moveWithin),
    rename: useAsyncAction(changes.rename),
    remove: useAsyncAction(shown.remove),

    verifyPassword: useAsyncAction(passwords.verify),
    modifyPassword: useAsyncAction(passwords.modify),
    resetPassword: useAsyncAction(passwords.reset),
    loadQuestions: useAsyncAction(passwords.getQuestions),
    verifyAnswers: useAsyncAction(passwords.verifyAnswers),
    sendCode: useAsyncAction(passwords.sendCode),
    checkCode: useAsyncAction(passwords.checkCode),
    loadStrategy: useAsyncAction(passwords.getStrategy),
    setStrategy: useAsyncAction(passwords.setStrategy),
  };
}
