import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import react from '@vitejs/plugin-react';
import { build } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Puts the page below the client's own, so that it has the host's bridge when the client shows it. */
export async function buildGallery(folder = 'kit'): Promise<string> {
  const outDir = path.join(root, 'dist/renderer/gallery', folder);
  await build({
    configFile: false,
    logLevel: 'warn',
    root: path.join(root, 'renderer'),
    base: './',
    publicDir: false,
    plugins: [react()],
    build: {
      outDir,
      emptyOutDir: true,
      chunkSizeWarningLimit: 4096,
      rolldownOptions: { input: path.join(root, 'renderer/gallery.html') },
    },
  });
  return pathToFileURL(path.join(outDir, 'gallery.html')).href;
}
