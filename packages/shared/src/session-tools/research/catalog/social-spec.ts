import { type FiberToolSpec, fiberSpec } from '../fiber-tool-spec';

const PAGE_FIELDS = ['cursor', 'nextPageToken'];

type SocialRow = Pick<FiberToolSpec, 'name' | 'description' | 'schema' | 'vendorPath' | 'outputHint'> &
  Partial<Pick<FiberToolSpec, 'responseHandler'>>;

/** A row that posts its arguments as they are. Its description gains what holds for every social network. */
export function socialSpec(row: SocialRow): FiberToolSpec {
  const pageField = PAGE_FIELDS.find((field) => field in row.schema);
  const paging = pageField ? `Pass the previous answer's ${pageField} for the next page. ` : '';
  return fiberSpec({
    ...row,
    description: `${row.description}\n${paging}Read-only research; no connected account is needed.`,
  });
}
