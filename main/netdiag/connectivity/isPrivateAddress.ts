import { BlockList, isIPv4 } from 'node:net';

const privateNetworks = new BlockList();
for (const [network, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  // Some proxy programs answer every name with an address from here.
  ['198.18.0.0', 15],
] as const)
  privateNetworks.addSubnet(network, bits);

/** No server of the service can have such an address. */
export const isPrivateAddress = (address: string): boolean =>
  isIPv4(address) ? privateNetworks.check(address) : /^(::1$|fe80:|f[cd])/i.test(address);
