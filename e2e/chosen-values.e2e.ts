import { describe, expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { pickOption, type App } from './harness'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const LINE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 60 20" width="60mm" height="20mm">
  <path d="M0 10h60" fill="none" stroke="black"/></svg>`

/** Runs in the page. */
const insert = async (svg: string) => {
  const file = new File([svg], 'line.svg', { type: 'image/svg+xml' })
  await dCanvasManager.insertElement({ type: 'file', file })
}

/** Chooses an option of a field as people do: from a wheel on phones, from a menu on pads. */
async function choose({ page }: App, field: string, option: string) {
  const menu = page.getByRole('combobox', { name: field })
  const wheel = page.getByRole('button', { name: new RegExp(`^${field}`) })
  await menu.or(wheel).waitFor()
  if (await menu.isVisible()) {
    await menu.tap()
    await page.getByRole('option', { name: option, exact: true }).tap()
  } else {
    await wheel.tap()
    await pickOption(page.getByRole('dialog', { name: field }), option)
  }
}

describe.each(['phone', 'pad'] as const)('on a %s', (usual) => {
  const road = machineRoad('VR1', 5, usual)
  const { screen, tap, tapSheet, told, press, machine, shot } = road

  const type = async (field: string, text: string) => {
    const { page } = road.app
    await tap(new RegExp(`^${field}`))
    await page.getByRole('dialog').getByRole('textbox').last().press('ControlOrMeta+a')
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  const closePanel = async () => {
    if (screen === 'phone')
      await road.app.page.locator('.common-modal:visible').getByRole('button', { name: 'Close' }).tap()
  }

  test('a ring around what the chuck holds is framed and burnt', { timeout: 90_000 }, async () => {
    const { page } = road.app
    const summary = page.locator('.element-container__summary')
    await road.openEditor()
    await page.evaluate(insert, LINE)
    await tap('Settings')
    await choose(road.app, 'Mode', 'Laser cylinder')
    await choose(road.app, 'Rotary attachment', 'Chuck')
    await type('Diameter', '20')
    await shot('chuck')
    await closePanel()
    await page.evaluate(() => dCanvasManager.currentCanvas!.selection.selectAll())
    await page.getByRole('tab', { name: 'Parameters' }).tap()
    await shot('selected')
    await choose(road.app, 'Processing type', 'Engrave')
    await summary.tap()
    await shot('parameters')
    await type('Power', '50')
    await closePanel()
    await tap('Process')
    await shot('process')
    await tapSheet('Process')
    await told('The selected lines have no area that could be engraved. Choose “Score” for them.')
    await shot('refused')
    await choose(road.app, 'Processing type', 'Score')
    await summary.tap()
    await type('Power', '50')
    await closePanel()

    await tap('Process')
    await tapSheet('Framing')
    await machine('activity').toBe('framing')
    await shot('framing')
    await tapSheet('Process')
    await road.sendJob()
    await press({ action: 'start' })
    await told('Job complete')
    const box = { left: 200, top: 500, right: 950, bottom: 650 }
    const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
    expect(compareLines(burnt, [[27.5, 57.5, 87.5, 57.5]])).toEqual({ stray: 0, missing: 0 })
    await machine('complaints').toEqual([])
    expect(road.app.errors).toEqual([])
  })
})
