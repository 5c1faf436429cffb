/*
 * Checks the slide reader, and in the first test the Word reader too, on tiny office archives
 * built in memory. Each test zips just the parts it needs: for slides, the presentation, its
 * relationships and one slide, plus what is linked to that slide. The markdown is compared whole,
 * or split at blank lines where its first block does not matter.
 */
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { docxToMarkdown } from './document';
import { pptxToMarkdown } from './slides';

const pack = (parts: Record<string, string>) =>
  Buffer.from(zipSync(Object.fromEntries(Object.entries(parts).map(([path, xml]) => [path, strToU8(xml)]))));
const links = (targets: Record<string, string>) =>
  `<Relationships>${Object.entries(targets).map(([id, target]) => `<Relationship Id="${id}" Target="${target}"/>`)}</Relationships>`;

const cells = (...values: (string | number)[]) =>
  values.map((value, place) => `<c:pt idx="${place}"><c:v>${value}</c:v></c:pt>`).join('');
/**
 * 46023 and 46054 are day counts. The date format beside them makes them 2026-01-01 and, 31 days
 * later, 2026-02-01, while the values, which have no such format, stay numbers.
 */
const chart = `<c:chartSpace><c:title><c:tx><a:t>Sales &amp; fees</a:t></c:tx></c:title><c:ser><c:tx>${cells('2026')}</c:tx><c:cat><c:formatCode>d. mmm yy</c:formatCode>${cells(46023, 46054)}</c:cat><c:val>${cells(5, 0.5)}</c:val></c:ser></c:chartSpace>`;
const diagram =
  '<dgm:dataModel><dgm:t><a:p><a:t>Plan</a:t></a:p></dgm:t><dgm:t><a:p><a:t>Do</a:t></a:p></dgm:t></dgm:dataModel>';
const expected = ['Chart: Sales & fees\n- 2026: 2026-01-01: 5; 2026-02-01: 0.5', 'Plan', 'Do'];

test('a document and a slide have the figures of their charts and the words of their diagrams', () => {
  const document = pack({
    'word/document.xml':
      '<w:document><w:p><w:r><w:drawing><c:chart r:id="c"/></w:drawing><w:drawing><dgm:relIds r:dm="d"/></w:drawing></w:r></w:p></w:document>',
    'word/_rels/document.xml.rels': links({ c: 'charts/chart1.xml', d: 'diagrams/data1.xml' }),
    'word/charts/chart1.xml': chart,
    'word/diagrams/data1.xml': diagram,
  });
  expect(docxToMarkdown(document).split('\n\n').slice(1)).toEqual(expected);

  // This slide mentions only the chart. Its diagram is found through the relationships alone,
  // whereas the document above names both in its text.
  const slides = pack({
    'ppt/presentation.xml': '<p:sldId r:id="s"/>',
    'ppt/_rels/presentation.xml.rels': links({ s: 'slides/slide1.xml' }),
    'ppt/slides/slide1.xml': '<p:sld><c:chart r:id="c"/></p:sld>',
    'ppt/slides/_rels/slide1.xml.rels': links({ c: '../charts/chart1.xml', d: '../diagrams/data1.xml' }),
    'ppt/charts/chart1.xml': chart,
    'ppt/diagrams/data1.xml': diagram,
  });
  // The block dropped here comes from describeLeftOut, which stands ahead of the first slide's
  // heading.
  expect(pptxToMarkdown(slides).split('\n\n').slice(1)).toEqual(['## Slide 1', ...expected]);
});

test('an arrow on a slide is no "à", nor a bullet that is a tick just a bullet', () => {
  // Both later runs have this font, but only the "à" stands alone between blanks. The "ü" of "für"
  // has letters beside it and must stay, while the "ü" of the bullet becomes a tick.
  const second = '<a:rPr><a:sym typeface="Wingdings"/></a:rPr>';
  const slides = pack({
    'ppt/presentation.xml': '<p:sldId r:id="s"/>',
    'ppt/_rels/presentation.xml.rels': links({ s: 'slides/slide1.xml' }),
    'ppt/slides/slide1.xml': `<p:sld><a:p><a:pPr><a:buFont typeface="Wingdings"/><a:buChar char="ü"/></a:pPr><a:r><a:t>Kosten </a:t></a:r><a:r>${second}<a:t>à</a:t></a:r><a:r>${second}<a:t> für Sie</a:t></a:r></a:p></p:sld>`,
  });
  expect(pptxToMarkdown(slides)).toBe('## Slide 1\n\n✓ Kosten → für Sie');
});

test('the points of a slide have the numbers that it shows, anew in each box', () => {
  // Each point says that it starts at 4, which counts only where no list is running at its depth.
  // So "Do" gets 5.
  const point = (text: string, type: string, more = '') =>
    `<a:p><a:pPr ${more}><a:buAutoNum type="${type}" startAt="4"/></a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`;
  // The deeper point and the empty paragraph stand between "Plan" and "Do" to show that neither
  // ends the outer list.
  const box = `<p:txBody><a:bodyPr/>${point('Plan', 'arabicPeriod')}${point('Ask', 'alphaLcParenR', 'lvl="1"')}<a:p/>${point('Do', 'arabicPeriod')}</p:txBody>`;
  const slides = pack({
    'ppt/presentation.xml': '<p:sldId r:id="s"/>',
    'ppt/_rels/presentation.xml.rels': links({ s: 'slides/slide1.xml' }),
    'ppt/slides/slide1.xml': `<p:sld>${box}${box}</p:sld>`,
  });
  const points = ['4. Plan', 'd) Ask', '5. Do'];
  expect(pptxToMarkdown(slides).split('\n\n').slice(1)).toEqual([...points, ...points]);
});

test('a slide tells who said what in its comments, the replies last', () => {
  const said = (words: string) => `<p188:txBody><a:p><a:r><a:t>${words}</a:t></a:r></a:p></p188:txBody>`;
  // In the file the reply "No" comes before the words it answers. The slide has no text of its
  // own, and still gets a heading because of its comments.
  const slides = pack({
    'ppt/presentation.xml': '<p:sldId r:id="s"/>',
    'ppt/_rels/presentation.xml.rels': links({ s: 'slides/slide1.xml' }),
    'ppt/slides/slide1.xml': '<p:sld/>',
    'ppt/slides/_rels/slide1.xml.rels': links({ c: '../comments/modernComment_1.xml' }),
    'ppt/authors.xml': '<p188:author id="{1}" name="Ada"/><p188:author id="{2}" name="Bob"/>',
    'ppt/comments/modernComment_1.xml': `<p188:cmLst><p188:cm authorId="{1}"><p188:replyLst><p188:reply authorId="{2}">${said('No')}</p188:reply></p188:replyLst>${said('Cut this?')}</p188:cm></p188:cmLst>`,
  });
  expect(pptxToMarkdown(slides)).toBe('## Slide 1\n\n### Comments\n\nAda: Cut this?\n\nBob: No');
});
