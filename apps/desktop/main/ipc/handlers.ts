import type { IpcResponse } from '@ostral/contract/envelope';
import type { ResultOf } from '@ostral/contract/operation';

export const WINDOW_WEB_CONTENTS_ID_PARAM = '__windowWebContentsId';

/** What a page sent to a resource, plus the sender's id, which the router writes last. */
export type ResourceParams = Record<string, unknown> & { [WINDOW_WEB_CONTENTS_ID_PARAM]: number };

export type ReadinessKey = 'sessionRuntime';

export type Handler<Params, Result> = (params: Params) => Promise<IpcResponse<Result>>;

/** The handlers of an RPC family. Parameters come from a page, so each handler parses its own. */
export type Handlers<Family> = { [Method in keyof Family]: Handler<unknown, ResultOf<Family[Method]>> };

export type ResourceHandlers<Resource> = {
  [Op in keyof Resource]: Handler<ResourceParams, ResultOf<Resource[Op]>>;
};
