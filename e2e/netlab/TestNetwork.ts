import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { isInstalled } from '../machine';
import { Program } from '../program';
import { filesOf, makeCertificates, trustIssuer } from './certificates';
import type { InternetFaults } from './internet';
import { addresses, addresses6, netdiag } from './places';

const run = (command: string, ...args: string[]) => execFileSync(command, args, { stdio: 'pipe' });
/** Several commands of one program, a line each. */
const batch = (namespace: string, lines: string) =>
  execFileSync('ip', ['-n', namespace, '-batch', '-'], { input: lines, stdio: 'pipe' });

const wireScript = fileURLToPath(new URL('wire.py', import.meta.url));

const places = ['home', 'wire', 'router', 'net'] as const;
type Place = (typeof places)[number];

export interface WireFaults {
  /** Each frame comes so much later. */
  delayMs?: number;
  /** Up to so much more, by chance. */
  jitterMs?: number;
  /** One frame in so many gets lost. */
  losesOneIn?: number;
  /** Larger packets get lost. */
  largest?: number;
}

/**
 * A home behind a router, and beyond it a pretend internet: network namespaces without a way out of them. Programs
 * run in the home, and each link can be broken. Its names carry a process id, so that several can exist side by side.
 */
export class TestNetwork {
  readonly folder: string;

  constructor(private readonly id: string) {
    this.folder = `/run/harbel-netlab-${id}`;
  }

  /** Only root can make namespaces, and not in every container. */
  static isPossible(): boolean {
    if (!['openssl', 'ping', 'traceroute', 'nft', 'certutil'].every(isInstalled)) return false;
    try {
      run('ip', 'netns', 'add', `vdtry${process.pid}`);
      run('ip', 'netns', 'delete', `vdtry${process.pid}`);
      return true;
    } catch {
      return false;
    }
  }

  /** The one in whose home this process runs. */
  static current(): TestNetwork | undefined {
    const { VD_NETLAB } = process.env;
    return VD_NETLAB ? new TestNetwork(VD_NETLAB) : undefined;
  }

  /**
   * The line is one of all programs in the home to each other, such as "80mbit". Only a network with a wire can lose and
   * delay what goes between the home and its router.
   */
  static async start({
    line,
    hasWire = false,
  }: {
    line?: string;
    hasWire?: boolean;
  } = {}): Promise<{ network: TestNetwork; stop(): Promise<void> }> {
    removeLeftOvers();
    const network = new TestNetwork(String(process.pid));
    const programs: Program[] = [];
    const runIn = async (place: Place, command: string[], sign: RegExp) => {
      const [program, ...args] = network.commandIn(place, command);
      const started = new Program(program!, args, process.env);
      programs.push(started);
      await started.prints(sign);
    };
    const stop = async () => {
      await Promise.all(programs.map(program => program.kill()));
      network.remove();
    };
    try {
      network.join(line, hasWire);
      if (hasWire) await runIn('wire', ['python3', wireScript, 'w0', 'w1', network.wireFile], /wire ready/);
      const script = fileURLToPath(new URL('internet.ts', import.meta.url));
      const node = [process.execPath, '--import', import.meta.resolve('tsx'), script, network.folder];
      await runIn('net', node, /internet ready/);
      return { network, stop };
    } catch (error) {
      await stop();
      throw error;
    }
  }

  /** For programs in the home. Their own home folder has to trust the issuer, too. */
  get env(): NodeJS.ProcessEnv {
    return {
      VD_NETLAB: this.id,
      VD_CONFIG: JSON.stringify({ netdiag }),
      NODE_EXTRA_CA_CERTS: filesOf(this.folder, 'ca').cert,
    };
  }

  trustIssuer(home: string): void {
    trustIssuer(this.folder, home);
  }

  /** The command that runs another one there. */
  commandIn(place: Place, command: string[]): string[] {
    return ['ip', 'netns', 'exec', this.nameOf(place), ...command];
  }

  /** Something is wrong until the answer is called. */
  breakInternet(faults: InternetFaults): () => void {
    const file = path.join(this.folder, 'faults.json');
    const tell = (value: InternetFaults) => {
      writeFileSync(`${file}.tmp`, JSON.stringify(value));
      renameSync(`${file}.tmp`, file);
    };
    tell(faults);
    return () => tell({});
  }

  /** A rule of the router, for one of its chains. */
  breakRouter(rule: string, chain: 'forward' | 'input' | 'prerouting' = 'forward'): () => void {
    const change = (command: string) =>
      execFileSync('ip', ['netns', 'exec', this.nameOf('router'), 'nft', '-f', '-'], { input: command });
    change(`add rule inet netlab ${chain} ${rule}`);
    return () => void change(`flush chain inet netlab ${chain}`);
  }

  /** Of the cable between home and router. */
  breakWire(faults: WireFaults): () => void {
    const tell = (value: WireFaults) => writeFileSync(this.wireFile, JSON.stringify(value));
    tell(faults);
    return () => tell({});
  }

  /** Nobody gives the home an address of the old kind, and there is no way to such. */
  leaveIpv6Alone(): () => void {
    const home = this.nameOf('home');
    this.setNameServer(addresses6.names);
    const flush = () => run('ip', '-n', home, '-4', 'address', 'flush', 'dev', 'h0');
    flush();
    run('ip', '-n', home, 'address', 'add', '169.254.7.7/16', 'dev', 'h0');
    return () => {
      flush();
      this.setNameServer(addresses.names[0]);
      this.plugIn();
    };
  }

  pullCable(): () => void {
    run('ip', '-n', this.nameOf('home'), 'link', 'set', 'h0', 'down');
    return () => this.plugIn();
  }

  /** A line in the home's hosts file. */
  addHost(line: string): () => void {
    const write = (text: string) => writeFileSync(`/etc/netns/${this.nameOf('home')}/hosts`, text);
    const own = '127.0.0.1 localhost\n::1 localhost\n';
    write(`${own}${line}\n`);
    return () => write(own);
  }

  private nameOf(place: Place): string {
    return `vd${place}${this.id}`;
  }

  private get wireFile(): string {
    return path.join(this.folder, 'wire.json');
  }

  private setNameServer(address: string): void {
    writeFileSync(`/etc/netns/${this.nameOf('home')}/resolv.conf`, `nameserver ${address}\n`);
  }

  private join(line: string | undefined, hasWire: boolean): void {
    const [home, wire, router, net] = places.map(place => this.nameOf(place)) as [
      string,
      string,
      string,
      string,
    ];
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    makeCertificates(this.folder);
    this.breakInternet({});
    mkdirSync(`/etc/netns/${home}`, { recursive: true });
    this.setNameServer(addresses.names[0]);
    this.addHost('');
    for (const name of [home, wire, router, net]) {
      run('ip', 'netns', 'add', name);
      run('ip', '-n', name, 'link', 'set', 'lo', 'up');
    }
    const lay = (one: string, device: string, other: string, itsDevice: string) =>
      run('ip', '-n', one, 'link', 'add', device, 'type', 'veth', 'peer', 'name', itsDevice, 'netns', other);
    lay(net, 'n0', router, 'n1');
    if (hasWire) {
      this.breakWire({});
      lay(home, 'h0', wire, 'w0');
      lay(router, 'h1', wire, 'w1');
      batch(wire, 'link set w0 up\nlink set w1 up');
      for (const [place, device] of [
        ['home', 'h0'],
        ['router', 'h1'],
      ] as const) {
        const [command, ...args] = this.commandIn(place, ['python3', wireScript, device]);
        run(command!, ...args);
      }
    } else lay(home, 'h0', router, 'h1');
    const forward = 'echo 1 | tee /proc/sys/net/ipv4/ip_forward /proc/sys/net/ipv6/conf/all/forwarding';
    run('ip', 'netns', 'exec', router, 'sh', '-c', forward);
    batch(
      router,
      `address add ${addresses.homeRouter}/24 dev h1
       address add ${addresses6.homeRouter}/64 dev h1 nodad
       address add ${addresses6.homeRouterLink}/64 dev h1 nodad
       address add ${addresses.outerRouter}/24 dev n1
       address add ${addresses6.outerRouter}/64 dev n1 nodad
       link set h1 up
       link set n1 up`,
    );
    const servers = [addresses.product, addresses.outside, addresses.stranger, ...addresses.names];
    batch(
      net,
      `${servers.map(address => `address add ${address}/24 dev n0`).join('\n')}
       address add ${addresses6.product}/64 dev n0 nodad
       address add ${addresses6.outside}/64 dev n0 nodad
       address add ${addresses6.names}/64 dev n0 nodad
       link set n0 up
       route add default via ${addresses.outerRouter}
       route add ::/0 via ${addresses6.outerRouter}`,
    );
    this.plugIn();
    execFileSync('ip', ['netns', 'exec', router, 'nft', '-f', '-'], {
      input: `table inet netlab {
        chain forward { type filter hook forward priority 0; }
        chain input { type filter hook input priority 0; }
        chain prerouting { type nat hook prerouting priority -100; }
      }`,
    });
    if (line) this.narrow(home, line);
  }

  /** A link that goes down loses its routes. */
  private plugIn(): void {
    batch(
      this.nameOf('home'),
      `address replace ${addresses.home}/24 dev h0
       address replace ${addresses6.home}/64 dev h0 nodad
       link set h0 up
       route replace default via ${addresses.homeRouter}
       route replace ::/0 via ${addresses6.homeRouterLink} dev h0`,
    );
  }

  /** The client and the local cloud speak over the loopback device. */
  private narrow(home: string, line: string): void {
    const burst = Number.parseInt(line, 10) > 100 ? '512kb' : '64kb';
    run('ip', '-n', home, 'link', 'set', 'lo', 'mtu', '1500');
    const queue = ['tbf', 'rate', line, 'burst', burst, 'latency', '100ms'];
    run('tc', '-n', home, 'qdisc', 'add', 'dev', 'lo', 'root', ...queue);
  }

  /** With all that still runs there. */
  remove(): void {
    for (const place of places) {
      const name = this.nameOf(place);
      if (existsSync(`/run/netns/${name}`)) {
        for (const pid of String(run('ip', 'netns', 'pids', name))
          .split('\n')
          .filter(Boolean))
          end(Number(pid));
        run('ip', 'netns', 'delete', name);
      }
      rmSync(`/etc/netns/${name}`, { recursive: true, force: true });
    }
    rmSync(this.folder, { recursive: true, force: true });
  }
}

function end(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has just ended.
  }
}

/** Of networks whose process was killed. */
function removeLeftOvers(): void {
  for (const name of readdirSync('/run')) {
    const id = /^harbel-netlab-(\d+)$/.exec(name)?.[1];
    if (!id || (existsSync(`/proc/${id}`) && Number(id) !== process.pid)) continue;
    try {
      new TestNetwork(id).remove();
    } catch {
      // Somebody else who starts now removes it, too.
    }
  }
}
