import { expect, test } from 'vitest';
import { readPasted } from './pasted.ts';

const item = (level: number, sign: string, text: string) =>
  `<p class=MsoListParagraph style='margin-left:.5in;mso-list:l0 level${level} lfo1'><![if !supportLists]>` +
  `<span style='font-family:Symbol'><span style='mso-list:Ignore'>${sign}<span>&nbsp;&nbsp; </span></span></span>` +
  `<![endif]>${text}<o:p></o:p></p>\n`;

const OF_PAGES = 'color: rgb(32, 33, 34); font-size: 16px; font-weight: 400; white-space: normal';

test.each([
  [
    'a text processor',
    `<html><head><style>p {margin:0}</style></head><body><h1>Plan<o:p></o:p></h1>\n` +
      `<p class=MsoNormal>up\nby <b>ten</b>, <span style='color:red'>now</span></p>\n` +
      `${item(1, '·', 'one')}${item(2, 'o', 'inner')}${item(1, '·', 'two')}<p>Steps</p>${item(1, '3.', 'go')}</body></html>`,
    '<h1>Plan</h1><p>up by <strong>ten</strong>, <span style="color: rgb(255, 0, 0);">now</span></p>' +
      '<ul><li>one<ul><li>inner</li></ul></li><li>two</li></ul><p>Steps</p><ol start="3"><li>go</li></ol>',
  ],
  [
    'a text processor with numbers of sections',
    item(1, '2.', 'Plan') + item(2, '2.1', 'Aim') + item(3, '2.1.1', 'Scope') + item(2, '2.2', 'Cost'),
    '<ol start="2"><li>Plan<ul><li>2.1 Aim<ul><li>2.1.1 Scope</li></ul></li><li>2.2 Cost</li></ul></li></ol>',
  ],
  [
    'a text processor with several signs behind a number, and with letters of sections',
    item(1, '2.)', 'Plan') + item(2, 'A.1', 'Aim'),
    '<ol start="2"><li>Plan<ul><li>A.1 Aim</li></ul></li></ol>',
  ],
  [
    'a text processor with words before the numbers',
    item(1, 'Art. 5', 'Rights') + item(1, 'Art.\n6', 'Duties'),
    '<ul><li>Art. 5 Rights</li><li>Art. 6 Duties</li></ul>',
  ],
  [
    'a text processor on the web',
    '<b style="font-weight:normal;" id="docs"><p><span style="font-weight:400">thin </span>' +
      '<span style="font-weight:700">fat</span></p><ul><li><p><span>one</span></p></li><ul><li><p>inner</p></li></ul></ul></b>',
    '<p>thin <strong>fat</strong></p><ul><li>one<ul><li>inner</li></ul></li></ul>',
  ],
  [
    'a spreadsheet',
    '<style><!--td {font-weight:400;} .xl65 {font-weight:700;} --></style>' +
      '<table width=128><!--StartFragment--><col width=64 span=2><tr height=20><td class=xl65 height=20>Cost</td>' +
      '<td align=right style="font-weight:bold">12</td></tr><!--EndFragment--></table>',
    '<table><tbody><tr><td><strong>Cost</strong></td><td style="text-align: right;"><strong>12</strong></td></tr></tbody></table><p><br></p>',
  ],
  [
    'a web page',
    `<p style="${OF_PAGES}">See <a href="https://a.example/" style="color: blue"><u>this</u></a><a href="#note">[1]</a>.</p>` +
      `<figure><img src="https://a.example/p.png" width="120"><figcaption>It</figcaption></figure><button>Edit</button>`,
    '<p>See <a href="https://a.example/" target="_blank" rel="noopener noreferrer">this</a>[1].</p>' +
      '<p><img src="https://a.example/p.png" alt="" width="120"><br>It</p>',
  ],
  [
    'a web page with words above a table and between the items of a list',
    '<table><caption>Prices</caption><tr><td>1</td></tr></table><ul>Fruit <li>Pears</li> | <li>Figs</li></ul>',
    '<p>Prices</p><table><tbody><tr><td>1</td></tr></tbody></table><ul><li>Fruit</li><li>Pears</li><li>Figs</li></ul>',
  ],
  [
    'a web page in Safari',
    '<span>See<span class="Apple-converted-space">&nbsp;</span></span><b>this</b><span><span class="Apple-converted-space">&nbsp;</span>now</span>',
    '<p>See <strong>this</strong> now</p>',
  ],
  [
    'a mail',
    '<div>Hi,</div><div><br></div><div>see you.</div><div>Ben</div>',
    '<p>Hi,<br><br>see you.<br>Ben</p>',
  ],
  [
    'a text from right to left',
    '<div dir="rtl"><p>\u05d0</p><div>\u05d1</div></div><p>c</p>',
    '<p dir="rtl">\u05d0</p><p dir="rtl">\u05d1</p><p>c</p>',
  ],
  [
    'an editor of code',
    '<div style="white-space: pre; color: #d4d4d4"><div>if (a) {</div><div><span>    b</span></div></div>',
    '<p>if (a) {<br>&nbsp; &nbsp; b</p>',
  ],
  [
    'an editor of code on a Mac',
    '<p class="p1">if (a) {</p><p class="p1"><span class="Apple-converted-space">&nbsp; &nbsp; </span>b</p>',
    '<p>if (a) {</p><p>&nbsp; &nbsp; b</p>',
  ],
  [
    'the map',
    '<?xml version="1.0"?><?html ><ul><li>A<ul><li>B</li></ul></li></ul><style ?><data>x</data><?html </style ?>',
    '<ul><li>A<ul><li>B</li></ul></li></ul>',
  ],
  [
    'something that means harm',
    '<p onclick="hit()">a</p><a href="javascript:hit()">b</a>',
    '<p>a</p><p>b</p>',
  ],
])('%s brings what one sees there', (_, html, note) => {
  const data = new DataTransfer();
  data.setData('text/html', html);
  data.setData('text/plain', 'not this');
  expect(readPasted(data).html).toBe(note);
});

const ADDRESS = 'https://a.example/?b';

test.each([
  ['$ ls\n  a  b\n\n$ <b>\n', '<p>$ ls<br>&nbsp; a &nbsp;b</p><p>$ &lt;b&gt;</p>'],
  [ADDRESS, `<p><a href="${ADDRESS}" target="_blank" rel="noopener noreferrer">${ADDRESS}</a></p>`],
])('text without formats: %j', (text, note) => {
  const data = new DataTransfer();
  data.setData('text/plain', text);
  expect(readPasted(data).html).toBe(note);
});
