import type { Frame } from 'playwright-core';
import { type Client, until } from './client';

/** Does something in the file dialog that ends it, and waits until its window is gone. */
export async function answerDialog(client: Client, act: (dialog: Frame) => Promise<void>): Promise<void> {
  const dialog = await client.frame('/dialog.html');
  const isGone = () => dialog.page().isClosed();
  // A key or a click can end the dialog before it is up again.
  await act(dialog).catch(error => until(isGone).catch(() => Promise.reject(error)));
  await until(isGone);
}
