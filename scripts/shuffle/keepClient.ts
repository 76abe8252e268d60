import { cpSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import type { Machine } from '../../e2e/machine';

/** Copies a client's logs and a picture of its page into a folder, for whoever looks for the cause of a finding. */
export async function keepClient({ userData }: Machine, page: Frame, folder: string): Promise<void> {
  cpSync(path.join(userData, 'logs'), folder, { recursive: true });
  await page
    .page()
    .screenshot({ path: path.join(folder, 'page.png') })
    .catch(() => {}); // it may be gone
}
