import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { VersionFolder } from './VersionFolder';

test('what can’t be written counts for this run', () => {
  const userData = mkdtempSync(path.join(tmpdir(), 'version-folder-'));
  writeFileSync(path.join(userData, 'version'), 'no folder');
  const folder = new VersionFolder({ userData, version: '1.0.0.96' });
  expect(folder.isMandatoryUpdatePending()).toBe(false);
  folder.writeMandatoryRecord('1.0.0.97');
  expect(folder.isMandatoryUpdatePending()).toBe(true);
  const notices = ['97', '97', '98'].map(version => folder.takeAdministratorNotice(version));
  expect(notices).toEqual([true, false, true]);
});
