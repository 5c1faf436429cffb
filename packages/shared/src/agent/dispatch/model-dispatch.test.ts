/*
 * Pins down how a turn becomes SDK messages: how context is cut, which message calls the model,
 * and whether an attachment goes by its place, by its bytes or as a notice.
 */
import { createOstralContextBlock, truncateContextContent } from '@ostral/core/agent/context-block';
import { expect, test } from 'vitest';
import { type DispatchAttachment, MAX_INLINE_ATTACHMENT_BASE64_CHARS as LIMIT } from './inline-attachments';
import { buildModelDispatchInput, compileModelDispatchInputToSDKMessages } from './model-dispatch';

const date = createOstralContextBlock('date_time', 'Today');
const picture = (members: Partial<DispatchAttachment>): DispatchAttachment => ({
  type: 'image',
  name: 'a.png',
  mimeType: 'image/png',
  base64: 'AAAA',
  ...members,
});
const textWith = (part: string) => ({ type: 'text', text: expect.stringContaining(part) });

function compile(humanText: string, attachments: DispatchAttachment[] = [], context = [date]) {
  return compileModelDispatchInputToSDKMessages(buildModelDispatchInput({ humanText, attachments, context }));
}

// The notice counts towards the limit. With its two line breaks it takes 28 code points, so a
// limit of 30 leaves room for two emoji, and a limit of 10 only for the start of the notice.
// Thirty emoji fit although their string length is 60.
test.each([
  ['😀'.repeat(30), 30, '😀'.repeat(30)],
  ['😀'.repeat(31), 30, '😀😀\n\n[Ostral context truncated]'],
  ['x'.repeat(11), 10, '\n\n[Ostral '],
])('context is cut by code points (%#)', (content, limit, expected) => {
  expect(truncateContextContent(content, limit)).toBe(expected);
});

test('the context message starts the turn only when the user said nothing', () => {
  expect(compile('Hi')).toMatchObject([
    { isSynthetic: true, shouldQuery: false },
    { message: { content: [textWith('Hi')] } },
  ]);
  expect(compile(' ')).toMatchObject([{ isSynthetic: true, shouldQuery: true }]);
  expect(() => compile('Hi', [], [{ ...date, maxChars: 2 }])).toThrow(
    'Ostral context block date_time exceeds 2 chars',
  );
});

test('a stored attachment is named by its place and never inlined', () => {
  const [context, human] = compile('', [picture({ ref: 'attachments/a.png' })]);
  expect(context?.message.content).toEqual([textWith('Today'), textWith('[Session ref: attachments/a.png]')]);
  // The stored picture gives no block of its own and the text is empty, so the list of file names
  // takes their place.
  expect(human?.message.content).toEqual([textWith('[Attached files: a.png')]);
});

// The first picture brings 4 characters. LIMIT - 4 more meets the limit exactly and is still
// inlined; LIMIT - 3 goes one over, and both attachments turn into text.
test.each([
  [LIMIT - 4, ['image', 'document']],
  [LIMIT - 3, ['text', 'text']],
])('inlining is all or nothing: %i further characters give %j', (length, types) => {
  const [, human] = compile('', [picture({}), picture({ type: 'pdf', base64: 'A'.repeat(length) })]);
  expect(human?.message.content).toMatchObject(types.map((type) => ({ type })));
});
