import { expect, test } from 'vitest';
import { parseDefaultGateway, parsePingOutput, parseTraceroute } from './commandOutput';
import { findHostsOverrides } from './findHostsOverrides';
import { isPrivateAddress } from './isPrivateAddress';
import { parseProxyRule } from './parseProxyRule';

test.each([
  ['linux', 'default via 192.168.50.1 dev h0 proto dhcp\n10.0.0.0/8 dev x', '192.168.50.1'],
  ['linux', 'default via fe80::1 dev h0 proto ra metric 1024', 'fe80::1%h0'],
  ['linux', '', null],
  ['darwin', '   route to: default\n    gateway: 10.1.1.1\n  interface: en0', '10.1.1.1'],
  ['win32', '  0.0.0.0          0.0.0.0      172.20.0.1    172.20.0.14     25', '172.20.0.1'],
] as const)('the default gateway on %s', (platform, output, gateway) => {
  expect(parseDefaultGateway(platform, output)).toBe(gateway);
});

test.each([
  [
    'linux',
    '3 packets transmitted, 2 received, 33.3333% packet loss, time 2002ms\nrtt min/avg/max/mdev = 0.041/0.052/0.064/0.011 ms',
    33.3333,
    0.052,
  ],
  ['linux', 'PING fe80::1%h0(fe80::1%h0)\n3 packets transmitted, 3 received, 0% packet loss', 0, null],
  ['linux', '3 packets transmitted, 0 received, 100% packet loss, time 2044ms', 100, null],
  ['darwin', '0.0% packet loss\nround-trip min/avg/max/stddev = 1.1/2.2/3.3/0.4 ms', 0, 2.2],
  ['win32', 'Lost = 0 (0% loss),\r\n    Minimum = 3ms, Maximum = 9ms, Average = 5ms', 0, 5],
  [
    'win32',
    '数据包: 已发送 = 3，已接收 = 3，丢失 = 0 (0% 丢失)\r\n 最短 = 1ms，最长 = 4ms，平均 = 2ms',
    0,
    2,
  ],
  ['linux', '', null, null],
] as const)('what ping says on %s', (platform, output, lossPercent, avgMs) => {
  expect(parsePingOutput(platform, output)).toEqual({ lossPercent, avgMs });
});

test('the hops of a route, as two systems print them', () => {
  expect(
    parseTraceroute(
      [
        'traceroute to harbel.example (203.0.113.10), 15 hops max, 60 byte packets',
        ' 1  192.168.50.1  0.045 ms',
        ' 2  *',
        ' 3  * * *',
        ' 4    <1 ms    <1 ms    <1 ms  192.168.1.1',
        ' 5  2001:db8::10  0.014 ms',
        '',
      ].join('\r\n'),
    ),
  ).toEqual([
    { hop: 1, ip: '192.168.50.1', rttMs: 0.045 },
    { hop: 2, ip: null, rttMs: null },
    { hop: 3, ip: null, rttMs: null },
    { hop: 4, ip: '192.168.1.1', rttMs: 1 },
    { hop: 5, ip: '2001:db8::10', rttMs: 0.014 },
  ]);
});

test('lines of a hosts file count when one of their names is ours', () => {
  const ours = ['1.2.3.4 a.example www.harbel.example', '::1\tHarbel.example', '1.2.3.4 up.harbel.example'];
  const others = [
    '# 1.2.3.4 harbel.example',
    '1.2.3.4 a.example # harbel.example',
    '1.2.3.4 myharbel.example',
  ];
  const text = [`${ours[0]}  # test`, ours[1], '', ...others, `  ${ours[2]}`].join('\r\n');
  expect(findHostsOverrides(text, 'www.harbel.example', 'harbel.example')).toEqual(ours);
});

test.each([
  ['0.0.0.0', true],
  ['172.31.0.1', true],
  ['172.32.0.1', false],
  ['198.19.5.5', true],
  ['8.8.8.8', false],
  ['::1', true],
  ['fe80::1', true],
  ['fd00::1', true],
  ['2001:db8::1', false],
  ['not an address', false],
])('%s belongs to a private network: %s', (address, isPrivate) => {
  expect(isPrivateAddress(address)).toBe(isPrivate);
});

test.each([
  ['PROXY 10.0.0.1:8080; DIRECT', { scheme: 'PROXY', host: '10.0.0.1', port: 8080 }],
  ['socks5 [::1]:1080', { scheme: 'SOCKS5', host: '::1', port: 1080 }],
  ['DIRECT', null],
  ['direct; PROXY a:1', null],
  ['', null],
  ['PROXY nowhere', null],
])('the proxy of "%s"', (rules, proxy) => {
  expect(parseProxyRule(rules)).toEqual(proxy);
});
