/** What a Vapi account offers for placing calls. */
export interface VapiDiscovery {
  phoneNumbers: { id: string; label: string; detail?: string }[];
  assistants: { id: string; label: string }[];
}
