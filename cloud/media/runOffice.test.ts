import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { expect, onTestFinished, test, vi } from 'vitest';
import { runOffice } from './runOffice';

const hasOffice = !spawnSync('soffice', ['--help']).error;

test('a run that fails without a reason is repeated once, and its own words are told', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-office-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [source, runs] = [path.join(folder, 'document'), path.join(folder, 'runs')];
  writeFileSync(source, 'text');
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  const office = (failures: number) => {
    writeFileSync(runs, '');
    const steps = [
      `echo >> ${runs}`,
      `[ $(wc -l < ${runs}) -gt ${failures} ] || { echo no fonts >&2; exit 1; }`,
      // The output folder follows its option.
      'while [ "$1" != --outdir ]; do shift; done; mkdir -p "$2"; echo made > "$2/a.pdf"',
    ];
    writeFileSync(path.join(folder, 'soffice'), `#!/bin/sh\n${steps.join('\n')}`, { mode: 0o700 });
    return runOffice({ source, name: 'a.txt', to: 'pdf' }, made => readFileSync(made, 'utf8'));
  };
  expect(await office(1)).toBe('made\n');
  await expect(office(2)).rejects.toThrow('soffice ended with 1. no fonts');
});

const documentWith = (picture: string) => `<?xml version="1.0" encoding="UTF-8"?>
<office:document xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0"
  xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0" xmlns:xlink="http://www.w3.org/1999/xlink"
  xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0"
  xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
  office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.text">
<office:body><office:text><text:p>
<draw:frame svg:width="5cm" svg:height="5cm" text:anchor-type="as-char">${picture}</draw:frame>
</text:p></office:text></office:body></office:document>`;

test.skipIf(!hasOffice)(
  'a document shows the pictures in it, but none that lie on this machine',
  async () => {
    const folder = mkdtempSync(path.join(tmpdir(), 'harbel-office-test-'));
    const [other, source] = [path.join(folder, 'other.png'), path.join(folder, 'document')];
    await sharp({ create: { width: 99, height: 99, channels: 3, background: 'red' } }).toFile(other);
    const showsPicture = async (picture: string) => {
      writeFileSync(source, documentWith(picture));
      const read = (made: string) => readFileSync(made).includes('/Subtype/Image');
      return runOffice({ source, name: 'a.fodt', to: 'pdf' }, read);
    };
    const content = `<office:binary-data>${readFileSync(other, 'base64')}</office:binary-data>`;
    expect(await showsPicture(`<draw:image>${content}</draw:image>`)).toBe(true);
    expect(await showsPicture(`<draw:image xlink:href="file://${other}"/>`)).toBe(false);
    rmSync(folder, { recursive: true });
  },
);
