/*
 * Builds the tools for one kind of prefixed id: creating, parsing, converting and describing it.
 * `inspectId` holds the rules and returns a result instead of throwing; the throwing functions
 * unwrap that result, and the zod schemas report it as an issue from which `safeParse` rebuilds
 * the same kind of error. The options are checked before anything is built, so a wrong definition
 * fails when it is made and not when an id is first used.
 */
import { v7 as createUuidV7 } from 'uuid';
import { z } from 'zod';
import {
  addParseIssue,
  IdErrorCode,
  IdFactoryError,
  type IdParseError,
  type Inspection,
  rejected,
  toIdParseError,
  valueOrThrow,
} from './id-errors';
import {
  CANONICAL_UUID_SOURCE,
  inspectCanonicalUuid,
  inspectUuidV7,
  parseCanonicalUuid,
  UUID_LENGTH,
} from './uuid';

/**
 * One to 32 characters. Without an underscore in the prefix, the first underscore of an id ends
 * it, and without special characters it can go into a regular expression unescaped.
 */
const PREFIX_PATTERN = /^[a-z][a-z0-9]{0,31}$/;

/** A text that has passed the check of one kind of id, and so cannot be passed as another kind. */
type Id<Brand extends string> = string & z.$brand<Brand>;

/**
 * Gives the id type that belongs to a kind, as in `IdOf<typeof WorkspaceId>`.
 */
export type IdOf<Kind> = Kind extends { brand: infer Brand extends string } ? Id<Brand> : never;

interface IdKindOptions<Brand extends string> {
  prefix: string;
  brand: Brand;
  title?: string;
  description?: string;
  examples?: readonly string[];
  schemaId?: string;
  wireSchemaId?: string;
}

/** Whole ids may hold a canonical UUID of any version; only `uuidSchema` demands version 7. */
export interface IdKind<Brand extends string> {
  readonly prefix: string;
  readonly brand: Brand;
  /** The prefix with its underscore. */
  readonly expectedPrefix: string;
  readonly wireLength: number;
  readonly wirePattern: RegExp;
  readonly wireSchema: z.ZodString;
  /** Validates a bare version-7 UUID. */
  readonly uuidSchema: z.ZodType<string, string>;
  readonly schema: z.ZodType<Id<Brand>, string>;
  /** Validates a bare UUID and gives the id. */
  readonly fromUuidSchema: z.ZodType<Id<Brand>, string>;
  create(): Id<Brand>;
  parse(input: unknown): Id<Brand>;
  safeParse(
    input: unknown,
  ):
    | { success: true; data: Id<Brand> }
    | { success: false; error: IdParseError; validationError: z.ZodError };
  is(input: unknown): input is Id<Brand>;
  assert(input: unknown): void;
  toPrefixedString(id: Id<Brand>): string;
  /** The bare UUID, as the backend's paths and payloads want it. Checks nothing. */
  uuid(id: Id<Brand>): string;
  fromUuid(rawUuid: unknown): Id<Brand>;
  jsonSchema(): z.core.JSONSchema.BaseSchema;
  openApiSchema(): z.core.JSONSchema.BaseSchema;
}

function wrongFormMessage(expectedPrefix: string): string {
  return `Expected ID in the form "${expectedPrefix}<uuidv7>"`;
}

/**
 * The checks run from the outside in, and the first to fail decides the code: with "ws_" expected,
 * "ws_" alone lacks its UUID, while "ws_0123abcd" has an invalid one. In the latter case
 * `received` is only the part after the prefix.
 */
function inspectId<Brand extends string>(expectedPrefix: string, input: unknown): Inspection<Id<Brand>> {
  if (typeof input !== 'string') {
    return rejected('Expected ID to be a string', { code: IdErrorCode.INVALID_TYPE, received: input });
  }
  const reject = (message: string, code: IdErrorCode, received = input) =>
    rejected(message, { code, expectedPrefix, received });
  if (!input.startsWith(expectedPrefix)) {
    return reject(`Expected ID to start with "${expectedPrefix}"`, IdErrorCode.INVALID_PREFIX);
  }
  const rest = input.slice(expectedPrefix.length);
  if (!rest) return reject(wrongFormMessage(expectedPrefix), IdErrorCode.MISSING_UUID);
  if (!inspectCanonicalUuid(rest).ok) {
    return reject(
      `Expected "${expectedPrefix}" followed by a canonical UUID`,
      IdErrorCode.INVALID_UUID,
      rest,
    );
  }
  // The one place where a text earns its brand.
  return { ok: true, value: input as Id<Brand> };
}

function text(absentMessage: string, wrongTypeMessage: string): z.ZodString {
  return z.string({ error: ({ input }) => (input === undefined ? absentMessage : wrongTypeMessage) });
}

/**
 * Fits an inspection to zod's `superRefine`. The issue carries the error's code in its params,
 * where `toIdParseError` finds it again.
 */
function checkedBy(inspect: (value: string) => Inspection) {
  return (value: string, context: z.RefinementCtx) => {
    const inspection = inspect(value);
    if (!inspection.ok) addParseIssue(context, inspection.error);
  };
}

/**
 * Drops the options that were not given, so that no key with an undefined value ends up in a
 * schema's metadata.
 */
function metadata(entries: z.GlobalMeta): z.GlobalMeta {
  return Object.fromEntries(Object.entries(entries).filter(([, value]) => value !== undefined));
}

function assertValidOptions({
  prefix,
  brand,
  examples = [],
  schemaId,
  wireSchemaId,
}: IdKindOptions<string>): void {
  if (!PREFIX_PATTERN.test(prefix)) {
    throw new IdFactoryError(`Invalid prefix. Expected ${PREFIX_PATTERN} and no underscore.`, {
      received: prefix,
    });
  }
  // Both may be absent; only two equal ids that were really given are refused.
  if (schemaId !== undefined && schemaId === wireSchemaId) {
    throw new IdFactoryError('schemaId and wireSchemaId must differ', { received: schemaId });
  }
  for (const example of examples) {
    const inspection = inspectId(`${prefix}_`, example);
    if (inspection.ok) continue;
    throw new IdFactoryError(`Invalid example for "${brand}": ${inspection.error.message}`, {
      received: example,
    });
  }
}

/** Defines one kind of id: a prefix, an underscore and a UUID. */
export function definePrefixedUuidV7Id<Brand extends string>(options: IdKindOptions<Brand>): IdKind<Brand> {
  assertValidOptions(options);
  const { prefix, brand, title = brand, description = `A ${prefix}-prefixed UUIDv7 identifier` } = options;
  const expectedPrefix = `${prefix}_`;
  // For "ws_" this is 3 + 36 = 39.
  const wireLength = expectedPrefix.length + UUID_LENGTH;
  // Has no `g` flag, which would make `test` remember its position between calls to `is`.
  const wirePattern = new RegExp(`^${expectedPrefix}${CANONICAL_UUID_SOURCE}$`);

  const inspect = (input: unknown) => inspectId<Brand>(expectedPrefix, input);
  const parse = (input: unknown) => valueOrThrow(inspect(input));
  const uuid = (id: string) => id.slice(expectedPrefix.length);
  // Goes through `parse` although the UUID was just checked, since that is where the brand comes
  // from.
  const fromUuid = (rawUuid: unknown) => parse(expectedPrefix + parseCanonicalUuid(rawUuid));

  // A frozen copy, so that a caller who changes the array later does not alter the metadata.
  const examples = options.examples && Object.freeze([...options.examples]);
  const bareExamples = examples?.map(uuid);
  const idText = text('ID is required', 'Expected ID to be a string');
  // The pattern already fixes the length; the separate length check puts `minLength` and
  // `maxLength` into the JSON Schema.
  const wireSchema = idText
    .length(wireLength, wrongFormMessage(expectedPrefix))
    .regex(wirePattern, `Expected ${expectedPrefix}<uuidv7>`)
    .meta(metadata({ id: options.wireSchemaId, title, description, examples }));
  // `parse` throws on bad input, but zod skips the transform once the refinement has reported an
  // issue, so a failure stays an ordinary validation error.
  const schema = idText
    .superRefine(checkedBy(inspect))
    .transform(parse)
    .meta(metadata({ id: options.schemaId, title, description, examples }));
  const uuidSchema = text('UUID is required', 'Expected UUID to be a string')
    .superRefine(checkedBy(inspectUuidV7))
    .meta(
      metadata({
        title: `${title}Uuid`,
        description: `Bare UUIDv7 portion of ${title}`,
        examples: bareExamples,
      }),
    );
  const fromUuidSchema = text('ID is required', 'Expected ID to be a UUID string')
    .superRefine(checkedBy(inspectCanonicalUuid))
    .transform(fromUuid)
    .meta(
      metadata({
        title: `${title}Input`,
        description: `Bare UUID that resolves to a ${title}`,
        examples: bareExamples,
      }),
    );

  const kind: IdKind<Brand> = {
    prefix,
    brand,
    expectedPrefix,
    wireLength,
    wirePattern,
    wireSchema,
    uuidSchema,
    schema,
    fromUuidSchema,
    create: () => fromUuid(createUuidV7()),
    parse,
    // Runs the schema rather than `inspect`, to have a `ZodError` to hand out as well. The wording
    // can differ for that reason: undefined gives "ID is required" here, but "Expected ID to be a
    // string" from `parse`.
    safeParse(input) {
      const { success, data, error } = schema.safeParse(input);
      return success ? { success, data } : { success, error: toIdParseError(error), validationError: error };
    },
    // Tests the pattern alone and builds no error. It has to accept the same texts as `inspectId`,
    // or `is` and `parse` would disagree.
    is: (input): input is Id<Brand> => typeof input === 'string' && wirePattern.test(input),
    assert: (input) => void parse(input),
    // An id is a plain string at run time, so only the type changes.
    toPrefixedString: (id) => id,
    uuid,
    fromUuid,
    // Made from `wireSchema` because zod cannot express the transform in `schema` as JSON Schema.
    jsonSchema: () => z.toJSONSchema(wireSchema),
    openApiSchema: () => z.toJSONSchema(wireSchema, { target: 'openapi-3.0' }),
  };
  return Object.freeze(kind);
}
