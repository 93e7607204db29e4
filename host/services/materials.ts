import { join } from 'node:path'
import type { CreateService } from '../bridge/service'
import { replaceWith } from '../files/replace-file'
import { sharp } from '../files/sharp'
import { uniqueStamp } from '../files/unique-name'
import { photographBed, saveCloseUp } from './bed-photo'
import { JsonStore } from './json-store'

/** Material, as far as the host reads it; everything else is kept as it came. */
interface Material {
  id: number
  isCustom?: boolean
  updatedAt?: string | number
  machineParas?: { deviceMode?: { code?: string } }[]
}

const timeOf = ({ updatedAt }: Material) => (typeof updatedAt === 'string' ? Date.parse(updatedAt) : (updatedAt ?? 0))

const isFor = (productId: string) => (material: Material) =>
  material.machineParas?.some(({ deviceMode }) => deviceMode?.code === productId)

const isOfKind = (custom: boolean) => (material: Material) => Boolean(material.isCustom) === Boolean(custom)

/** The materials that the user can choose from, the most recently used first, and the photo of a test card. */
export const createMaterialService: CreateService = (context) => {
  const { folders, pagePath, resolvePath } = context
  const store = new JsonStore<Material>(join(folders.root, 'materials.json'))

  /** A record that came with an older project does not replace a newer one. */
  function put(records: Material[]) {
    for (const record of records) {
      const index = store.items.findIndex(({ id }) => id === record.id)
      if (index < 0) store.items.push(record)
      else if (timeOf(record) >= timeOf(store.items[index])) store.items[index] = record
    }
    return store.save()
  }

  const putText = async (text: string) => {
    await put(JSON.parse(text))
    return true
  }

  /** Cuts off what is empty, as a user would who frames the test card: photos of cards are square. */
  async function cropToCard(path: string) {
    // The card may lie in a corner of the photo: most of it shows the material, not the first pixel.
    const { dominant: background } = await sharp(path).stats()
    const { data, info } = await sharp(path).trim({ background, threshold: 12 }).toBuffer({ resolveWithObject: true })
    const side = Math.max(info.width, info.height)
    const photo = sharp(data).resize(side, side, { fit: 'contain', background: 'white' }).png()
    const cropped = join(folders.temp, `crop-${uniqueStamp()}.png`)
    await replaceWith(cropped, (part) => photo.toFile(part))
    return pagePath(cropped)
  }

  return {
    name: 'custom-material',
    methods: {
      getAllOfficeMaterialIdAndUpdateAt: (custom: boolean) =>
        store.items.filter(isOfKind(custom)).map(({ id, updatedAt }) => ({ id, updatedAt })),
      getMaterialByProductId: (productId: string, custom: boolean) =>
        JSON.stringify(store.items.filter(isOfKind(custom)).filter(isFor(productId))),
      getMaterialByMaterialId: (id: number) => store.items.find((material) => material.id === id) ?? null,
      addMaterial: putText,
      updateMaterial: putText,
      async deleteMaterial(id: number) {
        await store.replace(store.items.filter((material) => material.id !== id))
        return true
      },
      async deleteAllMaterial(custom?: boolean) {
        await store.replace(custom === undefined ? [] : store.items.filter((material) => !isOfKind(custom)(material)))
        return true
      },
      async updateUseTime(id: number) {
        const used = store.items.filter((material) => material.id === id)
        await store.replace([...used, ...store.items.filter((material) => material.id !== id)])
        return true
      },
      takePicture: async (serialNumber: string) =>
        pagePath(await saveCloseUp(context, await photographBed(context, serialNumber))),
      cropImage: (path: string) => cropToCard(resolvePath(path)),
    },
  }
}
