/*
 * Provides a ZZ1 whose bed carries a hill, and opens the app on the settings page for burning on
 * it. `heightAt` is the single source of the shape: the machine's material, the replies to the
 * probe and the focus all use it. What the page measures therefore matches what the laser meets.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Call } from '../../machines/envelope'
import { drawShapes, setPageParameter } from '../editor'
import type { AppOptions } from '../harness'
import { startWithZz1 } from './app'
import { startZz1 } from './machine'

/** Millimetres to the bed at which the beam is sharp. */
const FOCUS_HEIGHT = 25
/**
 * A smooth hill, 15 high at (100, 100) and falling evenly around it: 45 away it is 15 / e, about
 * 5.5. With the focus height of 25, the beam is sharp at 10 on the top.
 */
export const heightAt = (x: number, y: number) => 15 * Math.exp(-((Math.hypot(x - 100, y - 100) / 45) ** 2))

/** The made-up machine with a hill on its bed, which its head can measure. */
const startWithSurface = (address: string) =>
  startZz1(address, (machine) => {
    machine.material = heightAt
    const place = () => {
      // The machine counts in thousandths, so 100000 becomes 100 here.
      const x = machine.x / 1000
      const y = machine.y / 1000
      return { x, y, z: heightAt(x, y) }
    }
    const complain = () => void machine.complaints.push('burns out of focus')
    return {
      family: { focus: { sharpAt: (height) => FOCUS_HEIGHT - height, depth: 4, blur: { from: 0.5, complain } } },
      routes: {
        'GET /head': place,
        async 'GET /drive'({ query }: Call) {
          // The reply waits 20 ms, and `place` is read after the move, so it describes the new
          // position.
          await wait(20)
          machine.moveHead(Number(query.x), Number(query.y))
          return place()
        },
      },
    }
  })

/** The settings of a page in the mode for such work, with a rectangle on the hill. */
export async function openSurfacePage(options: AppOptions = {}) {
  const app = await startWithZz1(startWithSurface, { model: 'surface-model.ts', ...options })
  const { page } = app
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).first().tap()
  try {
    await page.evaluate(() => Object.assign(localStorage, { allModes: 'Reveal', learningStatus: 'true' }))
    // The page loads again so that the application starts with the settings just stored.
    await page.reload()
    await tap('Agree and continue')
    await tap('Connect machine')
    await page.getByRole('dialog').getByRole('button', { name: 'ZZ1' }).tap()
    await tap('Done')
    await tap(options.screen === 'pad' ? 'New project' : 'Create your first project')
    await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
    await page.waitForURL(/#\/editor/)
    await drawShapes(page, { id: 'one', x: 60, y: 60, width: 80, height: 30 })
    await setPageParameter(page, 'mode', 'CURVE_PROCESS')
    await tap('Settings')
    return app
  } catch (error) {
    // A caller gets no `app` when a step fails and so couldn't close it; it is closed here before
    // the error goes on.
    await app.close()
    throw error
  }
}
