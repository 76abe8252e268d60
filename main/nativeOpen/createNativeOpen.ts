import path from 'node:path';
import type { Shell } from '../../shell/types';
import type { AppStorage } from '../storage/AppStorage';
import type { TransferRecoveryCoordinator } from '../transfer/TransferRecoveryCoordinator';
import { registerEditCopyHandlers } from './editCopyHandlers';
import { NativeEdit } from './NativeEdit';
import type { NativeEditNeeds } from './NativeEditContext';
import { registerNativeOpenHandlers } from './nativeOpenHandlers';
import { OpenHelper } from './programs/OpenHelper';
import { SafeBoxCopies } from './SafeBoxCopies';

interface NativeOpenNeeds extends Omit<NativeEditNeeds, 'recovery'> {
  shell: Shell;
  userData: string;
  appStorage: AppStorage;
  recovery: TransferRecoveryCoordinator;
}

/** Joins what gives files of the cloud to applications of this machine. */
export function createNativeOpen(needs: NativeOpenNeeds) {
  const { shell, userData, language, storage: editStorage } = needs;
  const nativeEdit = new NativeEdit(needs);
  const safeBoxCopies = new SafeBoxCopies({
    ...needs,
    folder: path.join(userData, 'safeOpen'),
    openHelper: new OpenHelper({ ...shell, language }),
  });
  return {
    nativeEdit,
    safeBoxCopies,
    serve(): void {
      const served = { ...needs, nativeEdit, safeBoxCopies, editStorage };
      registerNativeOpenHandlers(served);
      registerEditCopyHandlers(served);
    },
  };
}
