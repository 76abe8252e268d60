import { command, commandsOf } from './command';

export const harbelFileLibClient = commandsOf('harbelFileLibClient', {
  /** From the main folder down to the folder itself. */
  LibDirPathGet: command<{ dir_key: string }, { items: { dir_key: string; dir_name: string }[] }>(26150),
});
