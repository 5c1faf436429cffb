
/** Every resource with its operations. Each is declared in `resources/`. */
export interface ResourceOperations {
}
