import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { runOffice } from './runOffice';

const hasOffice = !spawnSync('soffice', ['--help']).error;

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
