/*
 * Turns the JSON reply of a finished research call into a list card. The tool's slug picks an
 * entry of RESEARCH_LISTS, whose recordsIn pulls the records out of the reply's output and whose
 * List draws them. The parse step finds both, so the view has nothing left to look up and only
 * adds the frame.
 */
import { fieldsOf, recordsOf } from '@ostral/core/json/loose-values';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import type { ComponentType } from 'react';
import { defineToolCard, type ToolCall, type ToolCardProps } from '../tool-card';
import { FlightResultsCard, itinerariesOf } from './flight-results-card';
import { ListingResultsCard } from './listing-results-card';
import { PeopleResultsCard } from './people-results-card';
import { peopleIn } from './person';
import type { Fields } from './reply-fields';

interface ResearchReply {
  slug: string;
  output: Fields;
  records: Fields[];
}

interface ResearchList {
  recordsIn: (output: Fields) => Fields[];
  List: ComponentType<ResearchReply>;
}

const RESEARCH_LISTS = new Map<string, ResearchList>([
  ['flight_search', { recordsIn: itinerariesOf, List: FlightResultsCard }],
  [
    'search_real_estate_listings',
    { recordsIn: ({ properties }) => recordsOf(properties), List: ListingResultsCard },
  ],
  ['search_people', { recordsIn: ({ data }) => peopleIn(data), List: PeopleResultsCard }],
  ['lookup_person', { recordsIn: ({ person, data }) => peopleIn(person, data), List: PeopleResultsCard }],
  ['find_contact', { recordsIn: (output) => peopleIn(output.profile ?? output), List: PeopleResultsCard }],
]);

/** A call that failed or found nothing keeps its ordinary row, from which the reply can be opened. */
function parseResearchCall({ toolUse, result }: ToolCall) {
  // A name that does not parse as a qualified one is looked up as it stands.
  const slug = parseQualifiedToolName(toolUse.name)?.toolSlug ?? toolUse.name;
  const list = RESEARCH_LISTS.get(slug);
  if (!list || !result || result.is_error) return null;
  // A reply that is not JSON ends here with no records, and so without a card.
  const output = fieldsOf(parseJsonObject(toolResultText(result))?.output);
  const records = list.recordsIn(output);
  return records.length > 0 ? { List: list.List, slug, output, records } : null;
}

/**
 * List is split off so that the rest of data, slug, output and records, is just what a list
 * component takes as props.
 */
function FiberResultCard({
  toolUse,
  data: { List, ...reply },
}: ToolCardProps<ResearchReply & Pick<ResearchList, 'List'>>) {
  return (
    <div
      data-fiber-result-card={toolUse.name}
      data-source-call-id={toolUse.id}
      className="overflow-hidden rounded-xl border bg-card text-sm"
    >
      <List {...reply} />
    </div>
  );
}

export const fiberResultToolCard = defineToolCard({
  kind: 'fiber-result',
  primitive: 'result-rendering',
  parse: parseResearchCall,
  View: FiberResultCard,
});
