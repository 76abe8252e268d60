const isIpLiteral = (host: string): boolean => /^(\d{1,3}(\.\d{1,3}){3}|\[.*|.*:.*)$/.test(host);

/**
 * The engine may address a bare IP. The server's name goes back into the address, for its certificate and its Host
 * header, and the connection is pinned to the IP.
 */
export function rewriteDirectIpUrl(
  url: string,
  linkUrl: string | undefined,
): { url: string; pinnedIp?: string } {
  if (!linkUrl || url === linkUrl || !URL.canParse(url) || !URL.canParse(linkUrl)) return { url };
  const address = new URL(url);
  const { hostname } = new URL(linkUrl);
  const ip = address.hostname;
  if (!isIpLiteral(ip) || isIpLiteral(hostname)) return { url };
  address.hostname = hostname;
  return { url: address.href, pinnedIp: ip.replace(/^\[|\]$/g, '') };
}
