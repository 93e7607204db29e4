import { setTimeout as wait } from 'node:timers/promises'
import { startZz1 } from './machine'

/** Millimetres to the bed at which the beam is sharp. */
const FOCUS = 25
const heightAt = (x: number, y: number) => 15 * Math.exp(-((Math.hypot(x - 100, y - 100) / 45) ** 2))

/** The made-up machine with a hill on its bed, which its head can measure. */
export const startWithSurface = (address: string) =>
  startZz1(address, (machine) => {
    machine.material = heightAt
    const place = () => {
      const [x, y] = [machine.x / 1000, machine.y / 1000]
      return { x, y, z: heightAt(x, y) }
    }
    const tell = () => void machine.complaints.push('burns out of focus')
    return {
      family: { focus: { sharpAt: (height) => FOCUS - height, depth: 4, blur: { from: 0.5, tell } } },
      routes: {
        'GET /head': place,
        async 'GET /drive'(_request, query) {
          await wait(20)
          machine.moveHead(Number(query.get('x')), Number(query.get('y')))
          return place()
        },
      },
    }
  })
