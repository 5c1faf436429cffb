import type { z } from 'zod';

export type FiberResponseHandler =
  | {
      kind:
        | 'raw'
        | 'slim-investor'
        | 'slim-real-estate'
        | 'slim-reddit'
        | 'slim-youtube-transcript'
        | 'slim-flight';
    }
  | {
      kind: 'slim-search';
      entityType: 'company' | 'people' | 'nl-combined';
      preserveDetailedExperience?: boolean;
    };

/** Fields whose value is undefined are not sent. A refusal spares a paid request that could only fail. */
export type BuildResult = { body: object } | { error: string };

export type ArgsOf<Shape extends z.ZodRawShape> = z.output<z.ZodObject<Shape>>;

/** One research tool, as data. The backend's code-execution gateway can serve the same rows. */
export interface FiberToolSpec<Shape extends z.ZodRawShape = z.ZodRawShape, Args = unknown> {
  name: string;
  /** Its first line is the tool's summary in the code-mode listing. */
  description: string;
  schema: Shape;
  vendor: 'fiber' | 'fiber-alpha';
  vendorPath: `/v1/${string}`;
  responseHandler: FiberResponseHandler;
  /** Whether code mode reaches it through the sandbox instead of the "session" server. */
  codeMode: boolean;
  /** Without it, the arguments are the body. */
  buildBody?(args: Args): BuildResult;
  /** Shaping that needs the arguments. It takes the place of `responseHandler`. */
  transformResponse?(data: unknown, args: Args): unknown;
  /** Rewrites the message of a failed request, or answers nothing to let it stand. */
  mapError?(error: string, args: Args): string | undefined;
  /** A sketch of the result, for the code-mode surface. */
  outputHint: string;
}

type Defaulted = 'vendor' | 'responseHandler' | 'codeMode';
type Row<Shape extends z.ZodRawShape> = Omit<FiberToolSpec<Shape, ArgsOf<Shape>>, Defaulted> &
  Partial<Pick<FiberToolSpec, Defaulted>>;

/** Types a row's functions by its schema, and fills in what most rows have in common. */
export function fiberSpec<Shape extends z.ZodRawShape>(row: Row<Shape>): FiberToolSpec<Shape> {
  return { vendor: 'fiber', responseHandler: { kind: 'raw' }, codeMode: true, ...row };
}
