/** Programs that the client starts on macOS don't find these by their names. */
export function toolPath(tool: 'ip' | 'ping' | 'route' | 'traceroute'): string {
  if (process.platform === 'darwin') return tool === 'traceroute' ? '/usr/sbin/traceroute' : `/sbin/${tool}`;
  return process.platform === 'win32' && tool === 'traceroute' ? 'tracert' : tool;
}
