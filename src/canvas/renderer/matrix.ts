import { Matrix, type Container } from 'pixi.js'
import type { Matrix2D } from '@/geometry'

export const toMatrix = ({ a, b, c, d, tx, ty }: Matrix2D): Matrix => new Matrix(a, b, c, d, tx, ty)

/** Leads from an object to the screen, as things are now; its `worldTransform` is that of the last frame. */
export const worldMatrix = (object: Container): Matrix => object.getGlobalTransform()
