import { expect, test } from 'vitest';
import { filterNamedItems } from './menu-matching';

test.each(['reply-to', 'customers', 'Answer mail'])('a workflow is found by %j', (filter) => {
  const workflow = { name: 'Answer mail', slug: 'reply-to-customers' };
  const find = (typed: string) =>
    filterNamedItems(
      [workflow],
      ({ name }) => name,
      typed,
      ({ slug }) => slug,
    );
  expect(find(filter)).toEqual([workflow]);
  expect(find('invoice')).toEqual([]);
});
