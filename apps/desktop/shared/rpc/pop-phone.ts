export interface PopPhoneRpc {
  /** The page reports each change of the push-to-talk handset's connection. */
  'popPhone.setConnected': { params: { connected: boolean }; result: void };
}
