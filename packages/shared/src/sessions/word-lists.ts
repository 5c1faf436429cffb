/**
 * Turns two blocks of text into the adjective and noun lists from which ids can take their words.
 * Each block is split once, as the module loads, and the exported arrays are typed as read-only
 * because all importers share them. The blocks begin and end with a line break, so without the
 * trim each list would gain an empty word at both ends. Line breaks and indents count as one gap,
 * so words can be wrapped freely.
 */
const words = (text: string): readonly string[] => text.trim().split(/\s+/);

// Letters only, so that an id splits into its parts at the hyphens.
export const ADJECTIVES = words(`
  amber airy agile alert apt azure balmy bold brave breezy bright brisk calm candid cheery civil clear
  clever cool coral cosmic cozy crisp dapper daring deep deft eager early easy fair fine firm fleet fluent
  fond frank free fresh frosty gentle glad golden grand green happy hardy hazel honest humble ivory jolly
  keen kind light lively lofty loyal lucid lucky lunar mellow merry mild misty neat nimble noble open plucky
  polar prime proud pure quick quiet rapid ready rosy royal rustic serene sharp silent silver sleek smooth
  snug solar steady still sunny swift tidy true vast vivid warm wise young
`);

/**
 * A new word must hold no hyphen: a noun such as "sea-shore" would make an id split into one part
 * too many. A word listed twice stays in twice.
 */
export const NOUNS = words(`
  acorn alder anchor antler apple arbor arch arrow aspen aster atlas atoll aurora badger bamboo basalt basin
  bay beach beacon bear beaver beech berry birch bison bloom bluff bough boulder bramble branch breeze
  bridge brook butte cabin cactus canopy canyon cape cascade cavern cedar channel cherry cliff cloud clover
  coast cobalt comet compass condor copper cove coyote crane crater creek crest crystal current cypress
  daisy dale dawn delta desert dew dolphin dove dune dusk eagle echo eclipse elk elm ember estuary falcon
  fawn feather fern field finch fir fjord flame flint forest fountain fox galaxy garden garnet gazelle
  geyser glacier glade glen gorge granite grove gulf gull harbor hare haven hawk heath heron hill holly
  horizon ibis inlet iris island ivy jade jaguar jasper juniper kelp kestrel knoll lagoon lake lantern larch
  lark laurel leaf ledge lilac lily lotus lynx magnolia maple marble marsh meadow mesa meteor mint moon
  moose moss mountain nebula nova oak oasis ocean olive onyx opal orbit orchard orchid oriole osprey otter
  owl palm panda peak pearl pebble pelican petal pine planet plateau plover pond poplar poppy prairie puffin
  quail quartz rain raven reed reef ridge ripple river robin sage sail sequoia shore sky slate sparrow
  spring spruce star stone stream summit swan thicket thistle thrush tide timber topaz trail tulip tundra
  valley violet wave willow
`);
