import { channels } from '../../bridge/channels';
import { findPlatform } from '../foundation/platform/registry';

/** The host outlives the page. */
export const sendByHost = (address: string, body: string): void =>
  findPlatform()?.ipc.send(channels.network.sendReport, { address, body });
