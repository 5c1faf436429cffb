/** One RPC method or resource operation, as the contract declares it. */
export interface Operation {
  params: unknown;
  result: unknown;
}

export type ParamsOf<Op> = Op extends Operation ? Op['params'] : never;
export type ResultOf<Op> = Op extends Operation ? Op['result'] : never;

/** The parameters of an operation as an argument list. They may be left out when none is required. */
export type ParamsArgs<Op> =
  undefined extends ParamsOf<Op>
    ? [params?: ParamsOf<Op>]
    : Record<never, never> extends ParamsOf<Op>
      ? [params?: ParamsOf<Op>]
      : [params: ParamsOf<Op>];
