/*
 * Supplies the tests with a set of colours and one diagram text for each kind. The sample test
 * runs once per entry, and `edges` must equal the connectors or messages in `code`, so the two
 * change together. In the flowchart the 9 include the loop from R to itself and the links to the
 * subgraphs "data" and "core"; in the sequence the 5 are messages, without notes or frames. The
 * node id "constructor" is also a property that plain objects inherit, so ids looked up in one
 * would find a value nobody set.
 */
import type { MermaidRenderOptions } from './svg/document';

/**
 * Leaves out `transparent`, so the background rect is drawn.
 */
export const COLORS: MermaidRenderOptions = {
  bg: '#fff',
  fg: '#222',
  accent: '#65c',
  line: '#aaa',
  muted: '#666',
  surface: '#f7f7f8',
  border: '#ccc',
};

/** Diagrams as a model commonly writes them. */
export const SAMPLES = {
  flowchart: {
    edges: 9,
    code: `flowchart TD
      U([Customer]) -->|places order| W[Web shop]
      subgraph core [Order processing and fulfilment]
        V{Is the payment valid?} -- yes --> P[[Pack]]
        V -. no .-> R>Reject]
        R -->|retry| R
      end
      subgraph data [Storage]
        direction LR
        D[(Orders)] ==> C{{Cache}}
      end
      W-->V
      P --> data
      U --> core
      R --> constructor((Done))
      style R fill:#c0392b`,
  },
  state: {
    edges: 7,
    code: `stateDiagram-v2
      [*] --> Idle
      Idle --> Busy: send
      state Busy {
        [*] --> Thinking
        Thinking --> Tool: call
        Tool --> Thinking: result
      }
      Busy --> Idle: done
      Idle --> [*]`,
  },
  sequence: {
    edges: 5,
    code: `sequenceDiagram
      autonumber
      actor U as User
      participant A as Agent
      U->>+A: Draft a reply to the supplier
      loop until it reads well
        A->>A: revise
      end
      Note over U,A: Nothing is sent without approval
      alt approved
        A-)Mail: send
      else dismissed
        A-->>U: discarded
      end
      Note right of Mail: outside
      A-->>-U: done`,
  },
  class: {
    edges: 3,
    code: `classDiagram
      class Animal {
        <<abstract>>
        +List~String~ names
        +speak() void
      }
      Animal <|-- Dog
      Owner "1" o-- "0..*" Dog : keeps
      Dog ..> Bone
      Dog : +fetch(item)`,
  },
  er: {
    edges: 3,
    code: `erDiagram
      CUSTOMER ||--o{ ORDER : places
      ORDER ||--|{ LINE-ITEM : contains
      CUSTOMER |o..o| CUSTOMER : "referred by"
      ORDER {
        int id PK
        date placed_at
      }`,
  },
};
