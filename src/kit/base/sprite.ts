import markup from 'virtual:icon-sprite'

const SPRITE_ID = 'icon-sprite'

/** Puts the drawings of all icons into the page, once. */
export function addIconSprite(): void {
  if (document.getElementById(SPRITE_ID)) return
  const holder = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  holder.id = SPRITE_ID
  holder.setAttribute('aria-hidden', 'true')
  // Not "display: none": gradients inside the sprite would not be drawn.
  holder.style.cssText = 'position:absolute;width:0;height:0;overflow:hidden'
  holder.innerHTML = markup
  document.body.prepend(holder)
}

/** The address of a symbol in the page's sprite. */
export const iconAddress = (name = '', prefix = 'icon'): string => `#${prefix}-${name}`
