import { expect, test } from 'vitest';
import { listUnreachable, normalizeRecipients } from './recipients';

test.each([
  [
    'Weber, Jonas <jonas@example.com>; Klein, Dr. Eva <eva@example.com>',
    '"Weber, Jonas" <jonas@example.com>, "Klein, Dr. Eva" <eva@example.com>',
  ],
  ['Weber, Jonas <jonas@example.com>;', '"Weber, Jonas" <jonas@example.com>'],
  // Pasted behind somebody.
  [
    'bo@example.com, Weber, Jonas <jonas@example.com>\r\nKlein, Dr. Eva <eva@example.com>,\r\nAda <ada@example.com>\r\n',
    'bo@example.com, "Weber, Jonas" <jonas@example.com>, "Klein, Dr. Eva" <eva@example.com>, Ada <ada@example.com>',
  ],
  // As people write their own names, and as companies mark those of others.
  [
    'weber, jonas <jonas@example.com>; [External] Eva Klein <eva@example.com>',
    '"weber, jonas" <jonas@example.com>, "[External] Eva Klein" <eva@example.com>',
  ],
  // Perhaps two people.
  ['Anna, Bo <bo@example.com>\n', 'Anna, Bo <bo@example.com>'],
  [
    '"Weber, Jonas" <jonas@example.com>; eva@example.com',
    '"Weber, Jonas" <jonas@example.com>, eva@example.com',
  ],
  ['a@example.com, Bo <bo@example.com>; c@example.com', 'a@example.com, Bo <bo@example.com>, c@example.com'],
  ['Ada <ada@example.com>, [Bo](mailto:bo@example.com)', 'Ada <ada@example.com>, bo@example.com'],
  [
    'سمير <a@example.com>، b@example.com؛ c@example.com',
    'سمير <a@example.com>, b@example.com, c@example.com',
  ],
  ['"株式会社、東京" <a@example.com>，b@example.com', '"株式会社、東京" <a@example.com>, b@example.com'],
  [
    'Ada < ada@example.com > bo@example.com  "Cy, C." <cy@example.com>, Dee Diaz dee@example.com (at work)',
    'Ada <ada@example.com>, bo@example.com, "Cy, C." <cy@example.com>, Dee Diaz <dee@example.com>',
  ],
  // From a list, a signature and a form, behind somebody.
  [
    'ada@example.com, Grace Lin grace@example.com; Weber, Jonas jonas@example.com\nBo (bo@example.com)\nE-mail: cy@example.com',
    'ada@example.com, Grace Lin <grace@example.com>, "Weber, Jonas" <jonas@example.com>, Bo <bo@example.com>, cy@example.com',
  ],
  [
    'Bo [Mail](mailto:bo@example.com) [Cy Cole](mailto:cy@example.com)',
    'Bo <bo@example.com>, cy@example.com',
  ],
  // Pasted right behind an address.
  ['ada@example.comBo Berg <bo@example.com>', 'ada@example.com, Bo Berg <bo@example.com>'],
  ['ada@example.com"Berg, Bo" <bo@example.com>', 'ada@example.com, "Berg, Bo" <bo@example.com>'],
  ['Ada@Example.Com Bo <bo@mail.theFirm.example>', 'Ada@Example.Com, Bo <bo@mail.theFirm.example>'],
  // Who has no address is not part of the next one's name.
  ['Anna, bo@example.com; cy@example.com', 'Anna, bo@example.com, cy@example.com'],
  ['"a@example.com b@example.com" <ada@example.com>', 'ada@example.com'],
  // Somebody may be named behind an address, but not in a remark.
  [
    'Ada <ada@example.com> Grace Lin; bo@example.com (difficult)',
    'Ada <ada@example.com>, Grace Lin, bo@example.com',
  ],
  ['Grace (Acme, UK) | grace@example.com | +44 20 7946 0958', '"Grace (Acme, UK)" <grace@example.com>'],
  // Listed as people write.
  ['a@example.com, b@example.com, and c@example.com.', 'a@example.com, b@example.com, c@example.com'],
  ['1. Ada: ada@example.com\n2. Bo - bo@example.com', 'ada@example.com, Bo <bo@example.com>'],
  ['To: ada@example.com, bo@example.com; Ada <Ada@example.com>', 'Ada <Ada@example.com>, bo@example.com'],
  // As text out of Outlook, a reply's header and a page.
  [
    "Ada <ada@example.com<mailto:ada@example.com>>; 'Weber, Jonas' <jonas@example.com>; Cy [mailto:cy@example.com]",
    'Ada <ada@example.com>, "Weber, Jonas" <jonas@example.com>, Cy <cy@example.com>',
  ],
  ['mailto:ada@example.com?subject=Your%20offer', 'ada@example.com'],
  [
    '\u202aada@example.com\u202c, “Lin, Grace” <grace@example.com>',
    'ada@example.com, "Lin, Grace" <grace@example.com>',
  ],
  // One person, as the address tells. It can be of only one of two.
  ['Müller, Eva <eva.mueller@example.com>', '"Müller, Eva" <eva.mueller@example.com>'],
  ['Anna Weber, Bo Weber <bo.weber@example.com>', 'Anna Weber, Bo Weber <bo.weber@example.com>'],
  ['Ann, Anna <anna@example.com>', 'Ann, Anna <anna@example.com>'],
  ['Al, Bo <bo@royal.example>', 'Al, Bo <bo@royal.example>'],
  ['Bo (bo@example.com) <team@example.com>', 'team@example.com'],
  // Half of an address is somebody else's.
  ['d’arcy@example.com', 'd’arcy@example.com'],
  // A cell with two lines, and lists as a program writes them.
  ['"ada@example.com\nbo@example.com"', 'ada@example.com, bo@example.com'],
  ['["ada@example.com", "bo@example.com"]', 'ada@example.com, bo@example.com'],
  ["['ada@example.com', 'bo@example.com']", 'ada@example.com, bo@example.com'],
  // Typed at the end of a line that wraps before the address.
  [
    '"Weber, Jonas", dee@example.com<jonas@example.com>',
    '"Weber, Jonas", dee@example.com, jonas@example.com',
  ],
  // Corrected in the middle, where a quotation mark went, or a semicolon came into an address.
  [
    'Jonas" <jonas@example.com>, "Klein, Eva" <eva@example.com>, "',
    'Jonas <jonas@example.com>, "Klein, Eva" <eva@example.com>',
  ],
  [
    '"Jonas <jonas@example.com>, "Klein, Eva" <eva@example.com>',
    'Jonas <jonas@example.com>, "Klein, Eva" <eva@example.com>',
  ],
  ['bo;@example.com, Cy <cy@example.com>', 'bo, @example.com, Cy <cy@example.com>'],
  ['田中（taro@example.com）；佐藤＜eva＠example.com＞', '田中 <taro@example.com>, 佐藤 <eva@example.com>'],
  // Columns of a class list. One child has two homes, and one has parents without an address.
  [
    '"Abel, Al" <al@example.com>, Berg, Bo\tbo@example.com\t0151 1\r\nCy\tcy@example.com\tcyril@example.com\r\nDee Diaz\t\t0151 2\r\n',
    '"Abel, Al" <al@example.com>, bo@example.com, cy@example.com, cyril@example.com, Dee Diaz 0151 2',
  ],
])('takes the recipients of %s', (pasted, recipients) => {
  expect(normalizeRecipients(pasted)).toBe(recipients);
  expect(normalizeRecipients(recipients)).toBe(recipients);
});

test('whose address is missing or only begun is told from the others', () => {
  const whole = '"Berg, Bo" <bo@example.com>, cy+a@mail.example.co.uk, jörg@müller.example';
  expect(listUnreachable(`Anna, ${whole}, Dee <dee@exam>, eve@example., fay@`)).toEqual([
    'Anna',
    'Dee <dee@exam>',
    'eve@example',
    'fay@',
  ]);
});
