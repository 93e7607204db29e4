/** A colour as projects and the file of the user's pens keep it. */
export interface PenColor {
  readonly id: number
  readonly color: string
  /** Text key. */
  readonly name: string
  readonly borderColor?: string
}

/** A line for each colour: how it looks, and its name. */
const listOf = (text: string): PenColor[] =>
  text
    .trim()
    .split(/\s*\n\s*/)
    .map((line, index) => {
      const [color, name] = line.split(' ')
      return { id: index + 1, color, name: `device.color.${name}` }
    })

/** The colours of the maker's pen. */
export const OFFICIAL_COLORS = listOf(`
  #000000 black
  #bd3c4b red
  #ff6d0f orange
  #ffd200 yellow
  #6dcb99 green
  #00bcb5 cyan
  #485dc5 blue
  #9f60b5 purple
`)

/** Colours for pens of the user's own. */
export const PALETTE = listOf(`
  #ffffff white
  #B2C8FA water_blue
  #6CD4F9 light_blue
  #AFEFE5 light_green
  #DDEC9A light_grass_green
  #FFF6AA light_yellow
  #FFCF9D light_orange
  #FDB9B4 light_red
  #FFAED4 light_pink
  #BD90FF light_purple
  #A1A1A1 grey
  #287CF6 lake_blue
  #0396CC azure
  #04C131 green
  #A9D22B grass_green
  #F5E41B yellow
  #FF7E24 orange
  #FB4144 red
  #F5429D pink
  #7930EE purple
  #050505 black
  #0A37AB dark_blue
  #03587A daisy
  #0F581A dark_green
  #5C7019 olive_green
  #DB9228 dark_yellow
  #884916 brown
  #A10000 dark_red
  #991458 pink_purple
  #360D74 dark_purple
`)
