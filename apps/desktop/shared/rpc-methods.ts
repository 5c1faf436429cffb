
/** Every RPC method, by name. Each family declares its own in `rpc/`. */
export type RpcMethods = unknown
  ;
