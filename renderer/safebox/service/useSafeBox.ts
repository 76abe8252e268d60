import { useService } from '../../foundation/container/useService';
import { translate } from '../../foundation/i18n/i18n';
import { action, methods, useActions } from '../../foundation/network/useActions';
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

/** What screens can do with the safe box. Each action is {state, run, runOrThrow}. */
export const useSafeBox = () => useActions(boxActions, useService(safeBoxServiceToken));

const boxActions = (service: SafeBoxService) => ({
  checkStatus: action(service.status.check),
  ...methods(service, ['setUp', 'unlock']),
  /** Works without a network, too. */
  ...methods(service, ['lock'], { skipNetworkCheck: true }),

  loadDir: action(service.folder.load),
  ...methods(service.folder, ['loadMore', 'listSubDirs']),
  ...methods(service.changes, ['createDir', 'moveIn', 'moveOut', 'rename']),

  ...methods(service.files, ['getLink']),
  /** In an application of this machine, which gets a copy that lives as long as the box is open. */
  openFile: action(service.files.open),

  moveWithin: action((items: readonly NamedItem[], to: SafeBoxPlace) =>
    service.changes.moveWithin(items, to, showMoved),
  ),
  remove: action((items: readonly NamedItem[]) => service.changes.remove(items, showDeleted)),

  verifyPassword: action(service.passwords.verify),
  modifyPassword: action(service.passwords.modify),
  resetPassword: action(service.passwords.reset),
  loadQuestions: action(service.passwords.getQuestions),
  ...methods(service.passwords, ['verifyAnswers', 'sendCode', 'checkCode', 'setStrategy']),
  loadStrategy: action(service.passwords.getStrategy),
});
