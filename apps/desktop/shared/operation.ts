/** One RPC method or resource operation, as the contract declares it. */
export interface Operation {
  params: unknown;
  result: unknown;
}

export type ParamsOf<Op> = Op extends Operation ? Op['params'] : never;
export type ResultOf<Op> = Op extends Operation ? Op['result'] : never;
