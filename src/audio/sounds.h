/*
 * Gives each sound effect a number of eight bits, which the rest of the audio code uses in place
 * of a name or a path. No enumerator has a value of its own, so they count up from 0 in the order
 * written, and a new one in the middle shifts all that follow. The type has room for 256 names,
 * and more than 240 are taken. sound_spec.h declares the same enum ahead without its names, so the
 * underlying type must be the same in both places.
 */
#pragma once

#include <cstdint>

// Every sound effect of the game. How loud, how far and how important each is stands in the sound
// table, its recordings in the effect bank.
// clang-format off
enum class Sound : uint8_t {
    // `shotgun_fire` is 0 and so also what a value-initialised Sound means, as in a fresh
    // SoundSpec. No name stands for "no sound".
    shotgun_fire, shotgun_pump, casing_drop, nailgun_fire, nailgun_spin, lightning_start,
    lightning_loop, lightning_end, rocket_fire, rocket_load, rail_charge, rail_fire, rail_vent,
    swarm_lock, swarm_locked, swarm_fire, swarm_close, imploder_charge, imploder_fire,
    fist_swing, fist_hit, hum_lightning, hum_rail, weapon_holster, arm_fist, arm_shotgun,
    arm_nailgun, arm_rocket, arm_lightning, arm_railgun, arm_swarm, arm_imploder, empty_click,
    hit_armor, hit_weak, part_off, hit_metal, ricochet, hit_concrete, hit_rock, hit_dirt,
    hit_liquid, hit_shield, plasma_splash, acid_splash, void_splash, explosion_near,
    explosion_far, shot_far, ear_ring, explosion_small, orb_hum, orb_collapse, imploder_blast,
    debris, break_crate, break_barrel, break_electronics, break_pipes, break_glass, break_nest,
    spark, step_claw, step_boot, step_heavy, step_patter, step_siege, step_boss, servo_light,
    servo_heavy, servo_boss, hover_wraith, alert_grey, alert_warrior, alert_brute,
    alert_spitter, alert_stalker, alert_wraith, alert_warlock, alert_loader, alert_gardener,
    alert_driller, alert_siege, alert_obelisk, alert_overlord, alert_broodmother,
    alert_voidtyrant, alert_arsenal, boss_wake, windup_claw, windup_piston, windup_plasma,
    windup_acid, windup_void, windup_pods, windup_drum, windup_throw, windup_saw, windup_spear,
    windup_brood, windup_boss, claw_swing, piston_punch, shears_snap, boss_slam, plasma_fire,
    plasma_heavy, acid_fire, acid_spray, void_fire, void_heavy, rivet_fire, spike_burst,
    missile_fire, brood_release, saw_loop, spear_thrust, crate_throw, aim_rise, beam_start,
    beam_siege, beam_eye, beam_void, beam_end, beam_burn, mag_out, mag_in, lock_click,
    pump_tank, vent_cool, drum_turn, tool_change, capacitor, pain_light, pain_heavy, pain_boss,
    death_light, death_medium, death_heavy, death_void, death_boss, body_light, body_medium,
    body_heavy, body_liquid, deploy_loader, deploy_siege, deploy_obelisk, deploy_tyrant,
    deploy_arsenal, erupt, undeploy, burrow_in, burrow_loop, anchor_lock, leap_spring,
    land_light, land_heavy, roll, dash, charge_run, shield_hum, engine_overlord,
    engine_broodmother, engine_voidtyrant, engine_arsenal, missile_fly, shell_whistle,
    // The five `foot_` names come in the same order as the surfaces from plate to dirt in
    // space_room.cpp.
    minigun_loop, mine_arm, mine_tick, bolt_by, foot_plate, foot_grate, foot_concrete,
    // `respawn` is what `sector_follow` plays when a sector begins on the same map as the last
    // one; on another map it plays `portal_enter`.
    foot_rock, foot_dirt, jump, land, hurt, hurt_armor, low_health, player_death, respawn,
    pick_health, pick_armor, pick_shells, pick_nails, pick_rockets, pick_cells, pick_slugs,
    pick_fuse, fuse_insert, quest_item, quest_step, boss_defeated, secret_found,
    door_light_open, door_light_close, door_heavy_open, door_heavy_close, door_locked,
    door_unlock, lift_start, lift_run, lift_stop, vault_doze, vault_unlock, vault_motor,
    vault_wave, vault_nailgun, vault_lightning, vault_rocket, vault_railgun, vault_swarm,
    vault_imploder, vault_present, vault_light, vault_taken, portal_open, portal, portal_enter,
    amb_dock, amb_acid, amb_mine, amb_wastes, amb_foundry, amb_citadel, src_fan, src_lamp,
    src_lamp_dying, src_beacon, src_acid, src_melt, src_reactor, src_console, src_tank,
    src_steam, far_groan, far_clang, far_machine, far_gust, far_rock
};
// clang-format on
