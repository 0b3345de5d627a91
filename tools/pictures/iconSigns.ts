/** Which line drawing stands on each sign, in the order of the signs' numbers. */

const words = (text: string) => text.trim().split(/\s+/);

/** The pictures "01_Store" to "80_Globe". */
export const MONO_SIGNS = words(`
  building-store home building building-factory building-bank building-hospital school
  building-warehouse plane-departure anchor car truck bus train bike plane ship rocket gas-station
  parking user users users-group device-speaker heart-handshake baby-carriage run walk swimming
  thumb-up mail phone device-mobile file-phone message speakerphone news radio device-tv antenna
  device-desktop device-laptop keyboard mouse printer device-floppy server database network wifi folder
  file-text book notebook calendar clock alarm hourglass pencil scissors cash coins credit-card wallet
  shopping-cart basket gift tag scale chart-bar key lock shield tools bulb battery-3 magnet microscope
  compass world
`);

/** The pictures "black1" to "black100". */
export const BLACK_SIGNS = words(`
  accessible award balloon ballpen basket bath bed bell bike binoculars bolt bomb book bookmark
  briefcase bug bulb bus butterfly cactus calculator camera campfire candle car chef-hat cherry
  chess-knight christmas-tree cloud clover coin compass cookie crown dashboard diamond droplet eye
  feather ferry flag flame flask flower fountain gas-station ghost gift glass golf headphones heart
  helicopter home hourglass key leaf lemon-2 lifebuoy lock lungs magnet mail man medical-cross clock
  microphone microscope mood-happy moon motorbike mountain mouse mug mushroom palette phone pill pizza
  plane puzzle satellite scale school settings shield shirt shopping-cart soup star sun sunglasses
  thumb-up ticket trophy truck umbrella windmill woman
`);
