export interface ProxyServer {
  /** In upper case, such as "PROXY" or "SOCKS5". */
  scheme: string;
  host: string;
  port: number;
}

/** The first of the rules, such as "PROXY 10.0.0.1:8080; DIRECT". */
export function parseProxyRule(rules: string): ProxyServer | null {
  const [, scheme = '', bracketed, plain, port] =
    /^(\w+)\s+(?:\[([^\]]+)\]|([^\s:]+)):(\d+)$/.exec(rules.split(';')[0]!.trim()) ?? [];
  const host = bracketed ?? plain;
  return host ? { scheme: scheme.toUpperCase(), host, port: Number(port) } : null;
}
