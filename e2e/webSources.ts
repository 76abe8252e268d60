import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import parseTorrent, { toMagnetURI, toTorrentFile } from 'parse-torrent';

const pieceLength = 16_384;

export type WebSources = Awaited<ReturnType<typeof startWebSources>>;

/** A web site with files to fetch, and with a torrent of some of them that it seeds itself. */
export async function startWebSources() {
  const files = new Map<string, Buffer>();
  const server = createServer((request, response) => {
    const name = decodeURIComponent(request.url!.slice(1));
    const content = files.get(name);
    if (!content) return response.writeHead(404).end();
    const [, from = '0', to] = /bytes=(\d+)-(\d+)?/.exec(request.headers.range ?? '') ?? [];
    const part = content.subarray(Number(from), to ? Number(to) + 1 : undefined);
    response.writeHead(request.headers.range ? 206 : 200, {
      'content-length': part.length,
      'content-range': `bytes ${from}-${Number(from) + part.length - 1}/${content.length}`,
    });
    response.end(part);
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const linkTo = (name: string) => address + encodeURIComponent(name);

  return {
    files,
    linkTo,
    /** A folder of files, by their paths in it. The site serves the torrent, too. */
    async addTorrent(folder: string, contents: Record<string, Buffer>) {
      const all = Buffer.concat(Object.values(contents));
      const pieces = Array.from({ length: Math.ceil(all.length / pieceLength) }, (_, at) =>
        createHash('sha1')
          .update(all.subarray(at * pieceLength, (at + 1) * pieceLength))
          .digest(),
      );
      for (const [path, content] of Object.entries(contents)) files.set(`${folder}/${path}`, content);
      const torrent = Buffer.from(
        toTorrentFile({
          info: {
            name: folder,
            'piece length': pieceLength,
            pieces: Buffer.concat(pieces),
            files: Object.entries(contents).map(([path, { length }]) => ({ length, path: path.split('/') })),
          },
          urlList: [address],
          infoHash: '',
          announce: [],
        }),
      );
      files.set(`${folder}.torrent`, torrent);
      const { infoHash } = await parseTorrent(torrent);
      const magnet = toMagnetURI({ infoHash, xs: linkTo(`${folder}.torrent`), urlList: [address] });
      return { torrent, magnet };
    },
    stop(): void {
      server.close();
      server.closeAllConnections();
    },
  };
}
