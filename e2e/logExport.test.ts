import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { answerDialog } from './answerDialog';
import { Machine } from './machine';

test('the logs are saved where the user says, and nothing stays behind', async ({ onTestFinished }) => {
  const machine = await Machine.start();
  onTestFinished(() => machine.stop());
  const client = await machine.startClient({ env: { TMPDIR: machine.folder } });
  const index = await client.signIn();
  const exportLogs = () => index.evaluate(() => window.vdBridge!.log.export('all'));
  const archives = () => readdirSync(machine.folder).filter(name => name.startsWith('harbel-logs-'));

  const cancelled = exportLogs();
  await answerDialog(client, dialog => dialog.getByRole('textbox').press('Escape'));
  expect(await cancelled).toEqual({ ok: false, canceled: true });
  expect(archives()).toEqual([]);

  const saved = exportLogs();
  const savedPath = path.join(machine.folder, 'mine.zip');
  await answerDialog(client, async dialog => {
    await dialog.getByRole('textbox').fill(savedPath);
    await dialog.getByRole('textbox').press('Enter');
  });
  expect(await saved).toEqual({ ok: true, savedPath });
  expect(readFileSync(savedPath, 'latin1')).toMatch(/harbel-main-.*version\.txt/s);
  expect(archives()).toEqual([]);
});
