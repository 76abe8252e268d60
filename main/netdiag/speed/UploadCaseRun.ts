import type { UploadCaseResult, UploadTestCase } from '../../../common/netDiag';
import type { CloudDir, UploadGrant } from '../cloud';
import type { SpeedTestNeeds } from './SpeedTestNeeds';
import type { SendNeeds } from './sendFile';

/** What a case of the upload test works with. */
export interface UploadCaseRun {
  test: UploadTestCase;
  needs: SpeedTestNeeds;
  /** Shows the case as it runs, with these fields. */
  tell(changes: Partial<UploadCaseResult>): void;
}

export interface DriveCaseRun extends UploadCaseRun {
  sending: SendNeeds;
  /** Of this case alone, in the cloud and here. */
  dir: CloudDir;
  scratch: string;
  noteGrant(grant: UploadGrant): void;
}

export type CaseOutcome = Pick<UploadCaseResult, 'state' | 'message'> & Partial<UploadCaseResult>;
