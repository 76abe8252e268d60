const hostName = /^[a-z\d.-]+$/;
const longestHost = 128;

/** The host of an address, if it can be told to a collector; nothing else of the address ever is. */
export function diagHostOf(url: string | undefined): string | undefined {
  const host = /^[a-z][\w+.-]*:\/\/(?:[^/?#]*@)?([^/?#:]*)/i.exec(url ?? '')?.[1]?.toLowerCase() ?? '';
  return hostName.test(host) ? host.slice(0, longestHost) : undefined;
}

/** The same for an upload server, which may also come as "host" or "host:port". */
export function extractUploadHost(server: string | undefined): string | undefined {
  const text = server?.trim() ?? '';
  if (text.includes('://')) return diagHostOf(text);
  const host = /^([a-z\d.-]+)(?::\d{1,5})?$/i.exec(text)?.[1]?.toLowerCase();
  return host?.includes('.') ? host.slice(0, longestHost) : undefined;
}

export function normalizeDiagIp(text: string | undefined): string | undefined {
  const address = text?.trim().replace(/^\[/, '').replace(/\]$/, '') ?? '';
  if (/^\d{1,3}(\.\d{1,3}){3}$/.test(address))
    return address.split('.').every(part => Number(part) <= 255) ? address : undefined;
  return address.includes(':') && /^[\da-f:]{2,45}$/i.test(address) ? address.toLowerCase() : undefined;
}
