import { createHash } from 'node:crypto';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { isDevelopment } from '../log/development';

/** How the player program is started, and where it finds the host. */
export interface PlayerPlace {
  command: string[];
  address: string;
  /** Where it learns who is signed in. */
  loginAddress?: string;
}

interface PlayerPlaceNeeds {
  /** The folder of the built application. */
  application: string;
  userData: string;
  /** Of the settings; stands in for the client's own program. */
  program: string;
  platform?: NodeJS.Platform;
  arch?: string;
}

const pipe = (id: string) => `\\\\.\\pipe\\${id}.HarbelConnectPipname`;

export function playerPlaceOf(needs: PlayerPlaceNeeds): PlayerPlace {
  const { application, userData, program, platform = process.platform, arch = process.arch } = needs;
  const native = path.join(application, isDevelopment ? 'src' : 'resources', 'native/player/bin');
  switch (platform) {
    case 'linux': {
      // A socket's address has room for 107 bytes.
      const name = createHash('sha1').update(userData).digest('hex').slice(0, 16);
      return {
        command: [process.execPath, program || path.join(application, 'player/index.js')],
        address: path.join(process.env.XDG_RUNTIME_DIR || tmpdir(), `harbel-${name}`, 'player.sock'),
      };
    }
    case 'darwin': {
      const processor = arch === 'arm64' ? 'arm64' : 'x64';
      const own = path.join(native, 'mac', processor, 'REZedodo4Red.app/Contents/MacOS/REZedodo4Red');
      return {
        command: [program || own],
        address: path.join(homedir(), 'Library/Application Support/Harbel/player.sock'),
      };
    }
    case 'win32':
      return {
        command: [program || path.join(native, 'win32/Bin/HarbelVideoPlay.exe')],
        address: pipe('DF158B56-075D-45DF-A4C8-772B3E009BC9'),
        loginAddress: pipe('7502BE4A-ADB1-4858-A002-521EA0058954'),
      };
    default:
      throw new Error(`[PlayerPaths] 不支持的平台: ${platform}`);
  }
}
