import type { FailureReason } from '../../common/hostFailure';
import type { FailureDiag } from '../../common/transferTask';

/** What becomes of a task in an engine, as whoever started it hears it. */
export type TransferEngineEvent =
  | {
      type: 'process';
      data: {
        processed?: number;
        speed?: number;
        ex_speed?: number;
        ad_speed?: number;
        flow_state?: number;
      };
    }
  | {
      type: 'done';
      data: { file_sha?: string; file_sha_list?: string[]; file_size?: number; file_mark?: string };
      ttfbMs?: number;
    }
  | {
      type: 'fail';
      error: FailureDiag & {
        ret: number;
        /** In Chinese, or the engine's own words. */
        msg: string;
        /** For people; nothing where nobody knows more than the engine's words. */
        failure?: FailureReason;
        reason?: string;
        /** A file with the wrong content that could not be removed. */
        retainedInvalidOutputPath?: string;
      };
      ttfbMs?: number;
    };

export type EngineEventCallback = (event: TransferEngineEvent) => void;

/** Progress that was held back, with the one it is for. */
export interface EngineFrame {
  callback: EngineEventCallback;
  event: TransferEngineEvent;
}
