import type { CallTable, Link } from '@lathmere/framework'
import type { Place } from './info'

const CALLS = {
  move: { url: '/cnc/cmd' },
  home: { url: '/peripheral/laser_head', method: 'post', data: { action: 'go_home' }, timeout: 0 },
} satisfies CallTable

/** mm/min. */
const PACE = 6000

/** The user drives the head: some way along one axis, or back to its origin. */
export const jogging = (link: Link) => {
  const { move, home } = link.calls(CALLS)
  return {
    jog: (axis: keyof Place, way: number) => move({ params: { cmd: `G91${axis.toUpperCase()}${way}F${PACE}` } }),
    goHome: home,
  }
}
