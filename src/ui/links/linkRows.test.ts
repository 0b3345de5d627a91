import { expect, test } from 'vitest';
import { openableAddress, readRows, splitAddresses, withAddress, writeRows } from './linkRows.ts';

const TOPIC = 'topic:12345678-ABCD-4321-9876-0123456789AB#t';

test.each([
  ['a secure link with a description', 'https://a.example\tAbout', 'a.example', 'https://a.example\tAbout;'],
  ['one without a scheme', 'b.example', 'b.example', 'http://b.example;'],
  ['a mail address', 'anna@example.org', 'anna@example.org', 'mailto:anna@example.org;'],
  ['other schemes', 'ftp://h/f;file:///f', 'ftp://h/f file:///f', 'ftp://h/f;file:///f;'],
  [
    'the own kinds',
    `${TOPIC};mailto:x@y.example`,
    `${TOPIC} mailto:x@y.example`,
    `${TOPIC};mailto:x@y.example;`,
  ],
  ['a telephone number', 'tel:+43 1 234\tHome', 'tel:+43 1 234', 'tel:+43 1 234\tHome;'],
  ['words that only look like a kind', 'topics.example', 'topics.example', 'http://topics.example;'],
  ['one with a line break', 'http://a/\nb', 'a/b', 'http://a/b;'],
  ['empty parts', ';; ;http://a', 'a', 'http://a;'],
  ['an escaped separator', 'http://a/?x=1%3by', 'a/?x=1%3by', 'http://a/?x=1%3by;'],
])('%s: shown, and written back', (_, list, shown, written) => {
  const rows = readRows(list);
  expect(rows.map(({ text }) => text).join(' ')).toBe(shown);
  expect(writeRows(rows)).toBe(written);
});

test('a typed address keeps the description, and is never cut in two', () => {
  const [row] = readRows('https://a.example\tAbout');
  const write = (address: string) => writeRows(row ? [withAddress(row, address)] : []);
  expect(write('b.example/?x;y ')).toBe('https://b.example/?x%3by\tAbout;');
  expect(write('http://b.example')).toBe('http://b.example\tAbout;');
});

test('only what a browser can open can be opened', () => {
  const openings = readRows(
    `https://a/%3bb;mailto:x@y;file:///f;${TOPIC};javascript:hit();Call Ada;C:\\a.txt;\\\\a\\b;tel:112`,
  ).map(openableAddress);
  expect(openings).toEqual([
    'https://a/;b',
    'mailto:x@y',
    undefined,
    undefined,
    undefined,
    undefined,
    undefined,
    undefined,
    'tel:112',
  ]);
});

test.each([
  ['ada@a.example, ben@a.example', 2],
  ['ada@a.example;ben@a.example,https://a.example', 3],
  ['https://a.example/x,b.c?y;z\r\nwww.b.example/c d.example:80\n', 3],
  ['Our page: https://a.example', 1],
  ['file:///My files/a.txt', 1],
  ['file:///C:/My last plan.docx', 1],
  ['C:\\Users\\Ada\\My Documents\\Plan.docx', 1],
  ['D:/plans/night duty.docx', 1],
  ['C:\\My Novel\\plan.docx\nhttps://a.example/x', 2],
  ['C:\\My Novel\\plan.docx, D:\\b.txt; file:///c d.txt;https://a.example ada@a.example', 5],
  ['C:\\My Novel\\plan.docx\ta.example', 2],
  ['https://a.example/x\n/home/ada/my plan.txt\n"~/my list.txt"', 3],
  ['\\\\nas.local\\share\\my list.xlsx', 1],
  ['file:///C:/a.txt, www.a.example', 2],
  ['D:\\a.txt;ada@a.example', 2],
  ['a.example C:\\My plans, drafts.docx, b.example; topic:0123', 4],
  ['www.a.example;C:\\a.txt', 2],
  ['C:\\a.txt www.a.example, sftp://a.example/b', 3],
  ['C:\\My plans, sftp://a.example/b', 2],
  ['C:\\Copy of www.a.example.zip', 1],
  ['/home/ada/Star Wars:Episode IV.mkv', 1],
  ['https://a.example/w_100,/media/a.jpg', 1],
])('%j holds so many links: %i', (text, count) => {
  expect(splitAddresses(text)).toHaveLength(count);
});

test.each([
  ['Ada Lee <ada@a.example>', ['ada@a.example']],
  [
    '"Lee, Ada" <ada@a.example>, ben@a.example; ben@a.example <ben@a.example>',
    ['ada@a.example', 'ben@a.example'],
  ],
  ['- https://a.example\n- b.example\n', ['https://a.example', 'b.example']],
])('names and list marks do not belong to the addresses in %j', (text, addresses) => {
  expect(splitAddresses(text)).toEqual(addresses);
});

test('thousands of blanks behind a pasted path take no noticeable time', { timeout: 1000 }, () => {
  expect(splitAddresses(`C:\\a.txt${' '.repeat(50_000)}b`)).toHaveLength(1);
});
