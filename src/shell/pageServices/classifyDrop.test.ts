import { expect, test } from 'vitest';
import { classifyText } from './classifyDrop.ts';

const HOST = 'search.example';
const search = `https://${HOST}/imgres?imgurl=`;

test.each([
  ['https://a.example/b.PNG?size=2', 'image', 'https://a.example/b.PNG?size=2', 0],
  ['http://a.example/b.jpeg', 'image', 'http://a.example/b.jpeg', 1],
  ['ftp://a.example/b.txt', 'link', 'ftp://a.example/b.txt', ''],
  ['a.example', 'text', 'a.example', ''],
  ['Look at the new logo.png', 'text', 'Look at the new logo.png', ''],
  [`${search}https://a.example/b.jpg&imgrefurl=x`, 'image', 'https://a.example/b.jpg', 1],
  [`${search}https%3A%2F%2Fa.example%2Fb.png&imgrefurl=x`, 'image', 'https://a.example/b.png', 0],
  [`${search}https://a.example/b.jpg`, 'text', `${search}https://a.example/b.jpg`, ''],
])('%s is sorted as %s', (text, kind, value, imageType) => {
  expect(classifyText(text, HOST)).toEqual({ kind, value, imageType });
});

test('an empty text and a single blank are not dropped', () => {
  expect([classifyText('', HOST), classifyText(' ', HOST)]).toEqual([undefined, undefined]);
});
