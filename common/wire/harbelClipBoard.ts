import { command, commandsOf } from './command';
import type { ShareWireEntry } from './harbelShare';

export const harbelClipBoard = commandsOf('harbelClipBoard', {
  /** What a share key stands for. */
  ClipBoardView: command<{ trans_key: string }, ClipBoardViewAnswer>(13020),
});

export interface ClipBoardViewAnswer {
  is_harbel_share: boolean;
  file_list: ShareWireEntry[];
  dir_list: ShareWireEntry[];
  share_key: string;
  file_owner: string;
  pwd: string;
  pdir_key: string;
}
