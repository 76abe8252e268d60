import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { NetDiagHistoryEntry } from '../../common/netDiag';
import { createMainLogger } from '../log/logger';
import { writeFileWhole } from '../storage/writeFileWhole';

const log = createMainLogger('netdiag');
const kept = 5;
const fileOf = (userData: string) => path.join(userData, 'network-diag-history.json');

/** The newest first, of all kinds. */
export function readHistory(userData: string): NetDiagHistoryEntry[] {
  try {
    const { entries } = JSON.parse(readFileSync(fileOf(userData), 'utf8'));
    return Array.isArray(entries) ? entries : [];
  } catch {
    return [];
  }
}

export function addNetDiagHistory(userData: string, entry: NetDiagHistoryEntry): void {
  const entries = [entry, ...readHistory(userData)].slice(0, kept);
  try {
    writeFileWhole(fileOf(userData), JSON.stringify({ entries }, null, 2));
  } catch (error) {
    log.warn('the history of the network diagnosis was not written:', error);
  }
}
